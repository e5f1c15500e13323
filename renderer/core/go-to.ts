/** Opens a page of the application, such as "/settings", from code outside of the components. */
export function goTo(path: string): void {
  location.hash = path
}
