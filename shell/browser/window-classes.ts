/**
 * The window classes by which the desktop recognises the windows. On Wayland the browser generates them: that of the
 * first window from the URL of its start page, and that of a window which has replaced it from the id of the shell's
 * extension.
 */
const first = "chrome-_text_html,-Default"
const later = "chrome-nnfigjkfekcemhcnghalpimmdmpaefjf-Default"

/** On X11 the browser uses the class that it is given, and Xfce's window switcher shows it. */
const onX11 = "Tessro"

export const windowClasses = ({ WAYLAND_DISPLAY } = process.env): [string, string] => [
  first,
  WAYLAND_DISPLAY ? later : onX11,
]

/**
 * The class that the shell gives the browser. Older browsers use it on Wayland, too, so there it is the one that newer
 * browsers generate for the first window.
 */
export const windowClassFlag = () => (process.env.WAYLAND_DISPLAY ? first : onX11)
