// The movies when the program starts and before a race; those of a season are in careerrace.cpp.
#pragma once

void PlayIntroMovies();  // and the legal notice
void PlayRaceMovie();    // before driving begins
