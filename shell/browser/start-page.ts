/**
 * Returns the URL of the page that a window shows until its own is there, in the same colour. The id distinguishes the
 * shell's windows from any other that the browser opens. The browser stores the first window's position under a name
 * from the beginning of this URL (`firstWindow`).
 */
export function startPageUrl(id: string, background: string): string {
  const html = `<html style="color-scheme:light dark"><title>Tessro</title><body id="${id}" style="font-size:0;background:${background}">`
  // Until the browser has read the title, it shows the URL up to the question mark instead. In the page, the font size
  // hides that mark.
  return `data:text/html,?${encodeURIComponent(html)}`
}

/** Returns the id in the URL of a start page, or undefined for any other URL. */
export function startPageId(url: string): string | undefined {
  return url.startsWith("data:") ? /id%3D%22([\w-]+)%22/.exec(url)?.[1] : undefined
}
