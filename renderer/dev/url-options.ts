/**
 * Options for the fake bridge in the page's URL, such as "/?account=out#/models". Each one is described where it is
 * read.
 */
export const urlOptions = new URLSearchParams(location.search)
