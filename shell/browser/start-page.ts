/**
 * The page that a window shows until its own is there, in the colour of that one. The id tells the shell's
 * windows from any other that the browser opens.
 */
export function startPage(id: string, background: string): string {
  const html = `<html style="color-scheme:light dark"><title>Tessro</title><body id="${id}" style="font-size:0;background:${background}">`
  // The browser shows the address up to the question mark until it has read the title. The page itself hides it.
  return `data:text/html,?${encodeURIComponent(html)}`
}

export function startPageId(url: string): string | undefined {
  return url.startsWith("data:") ? /id%3D%22([\w-]+)%22/.exec(url)?.[1] : undefined
}
