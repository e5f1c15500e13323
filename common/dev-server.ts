/**
 * The environment variable with the URL of the development server. If it is set, the window loads its page from there.
 */
export const pageServerVariable = "TESSRO_PAGE_SERVER_URL"
