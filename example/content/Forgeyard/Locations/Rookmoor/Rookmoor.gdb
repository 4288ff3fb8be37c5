// An oval has rules of its own: they go before those of the mod definition.
Rookmoor
{
  Filter Properties = EXAMPLE OVAL
  VenueName = Rookmoor
  EventName = Rookmoor 50
  TrackName = Rookmoor Speedway
  TrackType = Short Track Oval  // trouble brings out the safety car sooner than on a road course
  Circuit Length = 1.1 km
  RaceLaps = 45
  GarageDepth = 4.5
  SettingsFolder = Rookmoor

  FormationAndStart = 2  // a rolling start
  FormationSpeedKPH = 100

  Latitude = 53.5
  Longitude = -1.5
  Altitude = 210
  RaceDate = August 23
  TimezoneRelativeGMT = 0
}
