// An oval has rules of its own: they go before those of the mod definition.
Rookmoor
{
  Filter Properties = EXAMPLE OVAL
  VenueName = Rookmoor
  VenueIcon = Rookmoor\RookmoorVenue.tga
  EventName = Rookmoor 50
  TrackName = Rookmoor Speedway
  TrackType = Short Track Oval  // trouble brings out the safety car sooner than on a road course
  Circuit Length = 1.1 km
  First Grand Prix = 1978
  RaceLaps = 45
  GarageDepth = 4.5
  SettingsFolder = Rookmoor

  FormationAndStart = 2  // a rolling start
  FormationSpeedKPH = 120

  MinimumYellowLaps = 3
  RandomYellowLaps = 0    // no lap more by chance
  FreezeOrder = 1         // nobody races back to the line
  ClosePits = 1           // until the safety car has gathered the field
  LuckyDog = 1            // the first lapped car gets its lap back,
  LuckyDogLapsLeft = 5    // but not in the last laps
  DoubleFileRestarts = 5  // with so many laps to go, lapped cars restart in a line of their own

  Latitude = 53.5
  Longitude = -1.5
  Altitude = 210
  RaceDate = August 23
  TimezoneRelativeGMT = 0
  DSTRange = (84, 301)
  NightLightThreshold = 0.45
  LimitWeather = 0  // no rain, whatever the plan says

  ScoreboardBackground = SCOREBOARD.TGA
  ScoreboardMaxEntries = 10
  ScoreboardStartX = 62
  ScoreboardStartY = 6
  ScoreboardIncY = 50
}
