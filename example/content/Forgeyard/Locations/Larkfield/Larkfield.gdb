// What the game knows of the track besides its scene. The block carries the scene file's name.
Larkfield
{
  Filter Properties = EXAMPLE ROAD
  VenueName = Larkfield
  VenueIcon = Larkfield\LarkfieldVenue.tga  // below the folder of all tracks
  EventName = Larkfield Trophy
  TrackName = Larkfield Ring
  TrackType = Road Course
  Circuit Length = 2.4 km
  First Grand Prix = 1962
  RaceLaps = 10
  GarageDepth = 4.5           // m that the AI drives straight out of a garage before it steers
  SettingsFolder = Larkfield  // where the player's setups for it are kept

  // Where the cars' numbers stand in the scoreboard's texture, in pixels.
  ScoreboardBackground = SCOREBOARD.TGA
  ScoreboardMaxEntries = 10
  ScoreboardStartX = 62
  ScoreboardStartY = 6
  ScoreboardIncY = 50

  // For the sun and the weather.
  Latitude = 47.0
  Longitude = 9.0
  Altitude = 400
  RaceDate = July 12
  TimezoneRelativeGMT = 1
  DSTRange = (84, 301)        // summer time, from and to these days of the year
  NightLightThreshold = 0.45  // the floodlights come on below this light; 1 is a clear noon
  FogDensityMult = 0.004      // how much fog the heaviest rain adds
}
