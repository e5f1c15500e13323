/** Creates an error with the browser's own codes and numbers, such as "ERR_ABORTED" and -3. */
export function loadError(code: string, errno: number, url: string, cause?: unknown) {
  return Object.assign(new Error(`${code} (${errno}) loading '${url}'`, { cause }), { code, errno, url })
}
