/** What the page's address asks of the fake bridge, as "/?account=out#/models" does. Each wish is told where it is read. */
export const wishes = new URLSearchParams(location.search)
