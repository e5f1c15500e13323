import { connect } from "node:net"
import { resolve } from "node:path"

export const hasDisplay = (env: NodeJS.ProcessEnv): boolean => Boolean(env.DISPLAY || env.WAYLAND_DISPLAY)

/** Whether the desktop session has ended in which the application was started, as after a logout. */
export async function isDisplayGone(env: NodeJS.ProcessEnv): Promise<boolean> {
  const sockets = displaySockets(env)
  const areListening = await Promise.all(sockets.map(isListening))
  return sockets.length > 0 && !areListening.includes(true)
}

/** Returns the paths of the display's sockets, or none for a display on another machine. */
function displaySockets({
  DISPLAY = "",
  WAYLAND_DISPLAY,
  XDG_RUNTIME_DIR = "",
}: NodeJS.ProcessEnv): string[] {
  const sockets = WAYLAND_DISPLAY ? [resolve(XDG_RUNTIME_DIR, WAYLAND_DISPLAY)] : []
  const number = /^(?:unix)?:(\d+)/.exec(DISPLAY)?.[1]
  if (number) sockets.push(`/tmp/.X11-unix/X${number}`, `\0/tmp/.X11-unix/X${number}`)
  return sockets
}

function isListening(path: string): Promise<boolean> {
  return new Promise(resolve => {
    const socket = connect({ path }, () => {
      resolve(true)
      socket.destroy()
    })
    socket.on("error", () => resolve(false))
  })
}
