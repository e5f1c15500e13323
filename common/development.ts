/** The environment variable with the address of the development page server, from which the window then loads. */
export const pageServerVariable = "TESSRO_PAGE_SERVER_URL"
