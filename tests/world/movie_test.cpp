/*
 * Plays a short movie by name and follows its stream through the manager that shares it. The
 * stream is opened twice by hand, played in between the two closes, and gone after the last.
 */
#include <gmock/gmock.h>

#include "game/settings/config.h"
#include "render/textures/videostream.h"
#include "support/moviefile.h"
#include "support/session.h"
#include "ui/options.h"
#include "world/movieman.h"
#include "world/vidman.h"

namespace {

using testing::HasSubstr;

TEST(Movies, AreSharedByNameAndPlayedToTheirEnd) {
    Session session(1, {}, Session::inSmallWindow);
    session.Write("Disc\\readme.txt", "");
    WriteMovie("Disc\\intro.avi", 4);
    EXPECT_FALSE(vidMan->PlayMovie("intro.avi"));
    EXPECT_FALSE(vidMan->PlayMovie("intro.bik"));
    EXPECT_THAT(session.ReadTrace(), HasSubstr("Error  opening AVI file INTRO.AVI"));
    EXPECT_THAT(session.ReadTrace(), HasSubstr("Error locating video file INTRO.BIK"));

    VideoStream* const movie = movieMan.Open("Disc\\intro.avi");
    ASSERT_TRUE(movie);
    EXPECT_EQ(movieMan.Open("disc\\INTRO"), movie);
    // Two opens are outstanding, so this close leaves the stream open and returns -2. The close
    // that gives up the last use returns 0.
    EXPECT_EQ(movieMan.Close(movie), -2);
    config->InstallFrom = "Disc\\";
    EXPECT_TRUE(vidMan->PlayMovie("intro.avi"));
    EXPECT_GE(movie->clock.GetTime(), 0.29) << "up to its last picture";
    // Ending the program makes playing fail though the movie can be found.
    options->endProgram = true;
    EXPECT_FALSE(vidMan->PlayMovie("intro.avi"));
    options->endProgram = false;
    EXPECT_EQ(movieMan.Close(movie), 0);
    EXPECT_EQ(movieMan.Find("Disc\\intro"), nullptr);
}

}  // namespace
