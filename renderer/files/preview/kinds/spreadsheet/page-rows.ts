/** How many rows of a sheet are drawn at a time. */
export const pageRows = 200
