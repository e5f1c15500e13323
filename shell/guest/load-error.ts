/** By code and number as the browser has them. */
export function loadError(code: string, errno: number, url: string, cause?: unknown) {
  return Object.assign(new Error(`${code} (${errno}) loading '${url}'`, { cause }), { code, errno, url })
}
