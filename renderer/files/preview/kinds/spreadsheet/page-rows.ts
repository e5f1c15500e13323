/** The number of rows on one page of a sheet. */
export const pageRows = 200
