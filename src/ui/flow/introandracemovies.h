// The movies at the start of the program and before a race; those of a season are in careerrace.cpp.
#pragma once

void PlayIntroMovies();  // also shows the legal notice
void PlayRaceMovie();    // called before driving begins
