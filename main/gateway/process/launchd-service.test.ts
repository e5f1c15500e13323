import { expect, it } from "vitest"
import { unloadLaunchdService } from "./launchd-service.ts"

it.each([
  ["linux", true, []],
  ["darwin", false, ["print"]],
  ["darwin", true, ["print", "bootout"]],
] as const)(
  "an old launchd service is unloaded only if there is one: on %s (loaded: %s)",
  async (platform, isLoaded, expected) => {
    const commands: string[] = []
    await unloadLaunchdService({
      platform,
      async run(_command, [action = ""]) {
        commands.push(action)
        if (!isLoaded) throw new Error("Could not find service")
        return ""
      },
      kill() {},
      delay: async () => {},
    })
    expect(commands).toEqual(expected)
  },
)
