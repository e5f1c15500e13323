/** "3 + 4 =", as a GIF in base64. */
export const captchaImage =
  "R0lGODlhUAAgAPEAAClKWv7+/qe0u3OIkyH5BAAAAAAALAAAAABQACAAAAKsjI+py+0Po5y02ouz3rz7D4biSJbmiabfMADugL6mALBCCwglrqsBDYPQepJhzWc4RnKUGlAloDGF0wgtGWwQe1GK1EWEVB/Dn5LhSqvBk6jNWv49WIfzIorX5TH2xPqvBXDwhOSileeE15BolsWgNyjHJ7gUtvjHtoCpdkFINnaIOGCJkGfaBdEyymIoQVnhOXKjNloE6uqIpLvL2+v7CxwsPExcbHyMnJxQAAA7"
