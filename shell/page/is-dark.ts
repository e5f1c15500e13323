/** Whether a colour is dark, for example "rgb(20, 30, 40)". An empty text counts as light. */
export function isDark(color: string): boolean {
  const [red = 255, green = 255, blue = 255] = color.match(/\d+/g)?.map(Number) ?? []
  return red + green + blue < 384
}
