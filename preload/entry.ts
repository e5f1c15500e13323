import type { ScriptStart } from "../shell/page/messages.ts"
import { startPageWorld } from "../shell/page/start-page-world.ts"
import { startShellWorld } from "../shell/page/start-shell-world.ts"
import { installBridge } from "./install-bridge.ts"

/** The shell runs this script twice in each frame: among the page's own scripts, and in an isolated world. */
declare const shellStart: ScriptStart

if (shellStart.world === "page") startPageWorld(shellStart, installBridge)
else startShellWorld(shellStart)
