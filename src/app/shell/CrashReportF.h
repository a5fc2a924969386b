// Tells the user of an error in the program itself, and offers to mail support what helps to find
// it.
#pragma once

class QString;

void OfferCrashReport(const QString& problem);
