// Tells the user what went wrong.
#pragma once

class QString;

// What the exception in hand says. To be called where it is caught.
void ShowFailure();

// An error in the program itself: offers to mail support what helps to find it.
void OfferCrashReport(const QString& problem);
