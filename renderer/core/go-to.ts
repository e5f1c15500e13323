/** Opens a page of the application from outside the components: "/settings". */
export function goTo(path: string): void {
  location.hash = path
}
