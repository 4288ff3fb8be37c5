// The Wren's bodies and the links between them, with the car standing at the origin: x to its left, y up, z back.
// Every wheel turns on an upright, and five bars hold the upright to the chassis: the two of the upper wishbone
// meet in one point, so do the two of the lower one, and the fifth steers or keeps the toe. At load the program
// moves wheels, weight and bars to fit the car's graphics and its .hdv file.
//
// The program knows the bodies by their names, and these bars: fl_steering and fr_steering, and of the front
// wishbones fl_fore_upper, fl_fore_lower, fr_fore_upper and fr_fore_lower, about whose ends the uprights steer.

[BODY]
name=body mass=(500) inertia=(600,650,90) pos=(0,0.29,0.10)

[BODY]
name=fuel_tank mass=(1) inertia=(1,1,1) pos=(0,0.28,0.45)

// hangs on the springs of wren_head.ini; the view from the cockpit moves with it
[BODY]
name=driver_head mass=(6) inertia=(0.04,0.03,0.04) pos=(0,0.75,0.25)

// front left
[BODY]
name=fl_spindle mass=(6) inertia=(0.08,0.08,0.08) pos=(0.70,0.30,-1.30)

[BODY]
name=fl_wheel mass=(13) inertia=(0.75,0.45,0.45) pos=(0.76,0.30,-1.30)

[JOINT&HINGE]
posbody=fl_wheel negbody=fl_spindle pos=fl_wheel axis=(1,0,0)

[BAR]
name=fl_fore_upper posbody=body negbody=fl_spindle pos=(0.28,0.37,-1.47) neg=(0.66,0.41,-1.30)

[BAR]
name=fl_aft_upper posbody=body negbody=fl_spindle pos=(0.28,0.37,-1.13) neg=(0.66,0.41,-1.30)

[BAR]
name=fl_fore_lower posbody=body negbody=fl_spindle pos=(0.22,0.18,-1.49) neg=(0.69,0.18,-1.30)

[BAR]
name=fl_aft_lower posbody=body negbody=fl_spindle pos=(0.22,0.18,-1.11) neg=(0.69,0.18,-1.30)

[BAR]
name=fl_steering posbody=body negbody=fl_spindle pos=(0.24,0.23,-1.42) neg=(0.68,0.23,-1.42)

// front right
[BODY]
name=fr_spindle mass=(6) inertia=(0.08,0.08,0.08) pos=(-0.70,0.30,-1.30)

[BODY]
name=fr_wheel mass=(13) inertia=(0.75,0.45,0.45) pos=(-0.76,0.30,-1.30)

[JOINT&HINGE]
posbody=fr_wheel negbody=fr_spindle pos=fr_wheel axis=(1,0,0)

[BAR]
name=fr_fore_upper posbody=body negbody=fr_spindle pos=(-0.28,0.37,-1.47) neg=(-0.66,0.41,-1.30)

[BAR]
name=fr_aft_upper posbody=body negbody=fr_spindle pos=(-0.28,0.37,-1.13) neg=(-0.66,0.41,-1.30)

[BAR]
name=fr_fore_lower posbody=body negbody=fr_spindle pos=(-0.22,0.18,-1.49) neg=(-0.69,0.18,-1.30)

[BAR]
name=fr_aft_lower posbody=body negbody=fr_spindle pos=(-0.22,0.18,-1.11) neg=(-0.69,0.18,-1.30)

[BAR]
name=fr_steering posbody=body negbody=fr_spindle pos=(-0.24,0.23,-1.42) neg=(-0.68,0.23,-1.42)

// rear left
[BODY]
name=rl_spindle mass=(6) inertia=(0.08,0.08,0.08) pos=(0.70,0.30,1.25)

[BODY]
name=rl_wheel mass=(16) inertia=(0.95,0.60,0.60) pos=(0.76,0.30,1.25)

[JOINT&HINGE]
posbody=rl_wheel negbody=rl_spindle pos=rl_wheel axis=(1,0,0)

[BAR]
name=rl_fore_upper posbody=body negbody=rl_spindle pos=(0.28,0.37,1.08) neg=(0.66,0.41,1.25)

[BAR]
name=rl_aft_upper posbody=body negbody=rl_spindle pos=(0.28,0.37,1.42) neg=(0.66,0.41,1.25)

[BAR]
name=rl_fore_lower posbody=body negbody=rl_spindle pos=(0.22,0.18,1.06) neg=(0.69,0.18,1.25)

[BAR]
name=rl_aft_lower posbody=body negbody=rl_spindle pos=(0.22,0.18,1.44) neg=(0.69,0.18,1.25)

[BAR]
name=rl_toe posbody=body negbody=rl_spindle pos=(0.24,0.23,1.38) neg=(0.68,0.23,1.38)

// rear right
[BODY]
name=rr_spindle mass=(6) inertia=(0.08,0.08,0.08) pos=(-0.70,0.30,1.25)

[BODY]
name=rr_wheel mass=(16) inertia=(0.95,0.60,0.60) pos=(-0.76,0.30,1.25)

[JOINT&HINGE]
posbody=rr_wheel negbody=rr_spindle pos=rr_wheel axis=(1,0,0)

[BAR]
name=rr_fore_upper posbody=body negbody=rr_spindle pos=(-0.28,0.37,1.08) neg=(-0.66,0.41,1.25)

[BAR]
name=rr_aft_upper posbody=body negbody=rr_spindle pos=(-0.28,0.37,1.42) neg=(-0.66,0.41,1.25)

[BAR]
name=rr_fore_lower posbody=body negbody=rr_spindle pos=(-0.22,0.18,1.06) neg=(-0.69,0.18,1.25)

[BAR]
name=rr_aft_lower posbody=body negbody=rr_spindle pos=(-0.22,0.18,1.44) neg=(-0.69,0.18,1.25)

[BAR]
name=rr_toe posbody=body negbody=rr_spindle pos=(-0.24,0.23,1.38) neg=(-0.68,0.23,1.38)
