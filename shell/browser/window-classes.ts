/**
 * What the desktop knows the windows by. On Wayland the browser makes these names itself: that of the first window from
 * the address of its start page, that of one which took its place from the id of the shell's extension.
 */
export const windowClass = "chrome-_text_html,-Default"
export const laterWindowClass = "chrome-nnfigjkfekcemhcnghalpimmdmpaefjf-Default"
