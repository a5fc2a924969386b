// A page of links among the documents: the maker's page of resources, when the administrator names
// its address, and below it the files, web pages and mail addresses of the user's own lists.
#pragma once

class TRVMain;

// Shows or hides it, as the user's settings say. At the start only when there is something on it.
void ApplyResources(TRVMain& main, bool isStart);
