/**
 * What the desktop knows the windows by. On Wayland the browser makes these names itself: that of the first window from
 * the address of its start page, that of one which took its place from the id of the shell's extension.
 */
const first = "chrome-_text_html,-Default"
const later = "chrome-nnfigjkfekcemhcnghalpimmdmpaefjf-Default"

/** On X11 it takes the name that it is given, and Xfce's window switcher shows that. */
const onX11 = "Tessro"

export const windowClasses = ({ WAYLAND_DISPLAY } = process.env): [string, string] => [
  first,
  WAYLAND_DISPLAY ? later : onX11,
]

/** An older browser takes it on Wayland, too: there it is the first window's, as if the browser had made it. */
export const givenClass = ({ WAYLAND_DISPLAY } = process.env) => (WAYLAND_DISPLAY ? first : onX11)
