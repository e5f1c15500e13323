import { lstatSync, mkdirSync, readlinkSync, rmSync, symlinkSync } from "node:fs"
import { beforeEach, expect, test, vi } from "vitest"
import { app } from "../../../shell/fake-shell.ts"
import { temporaryHome } from "../../testing/temporary-home.ts"
import { describeCliCommand } from "./cli-command.ts"
import { installCliLink } from "./cli-link.ts"
import { autoInstallCli } from "./install.ts"

const home = temporaryHome()
const link = () => home.path(".local/bin/brantlix")
const wrapper = () => home.path("tessro/versions/0.2.0/cli/brantlix")
const installed = vi.fn()

beforeEach(() => {
  for (const level of ["debug", "info", "warn"] as const) vi.spyOn(console, level).mockReturnValue()
  installed.mockReset()
  vi.stubEnv("PATH", "/usr/bin:/bin")
  vi.stubEnv("SHELL", "/usr/bin/bash")
  app.isPackaged = true
  app.getResourcesPath = () => home.path("tessro/versions/0.2.0")
  home.write("tessro/versions/0.2.0/cli/brantlix", "#!/bin/sh\n")
  home.write("tessro/versions/0.2.0/brantlix/package.json", {})
  home.write("tessro/versions/0.2.0/brantlix/brantlix.mjs", "")
})

test("the first start installs the command, and adds its folder to the shell's PATH", async () => {
  home.write(".bashrc", "alias l=ls\n")
  await autoInstallCli(installed)
  expect(readlinkSync(link())).toBe(wrapper())
  expect(lstatSync(wrapper()).mode & 0o111).toBe(0o111)
  expect(installed.mock.calls).toEqual([[link()]])
  expect(home.read(".bashrc")).toBe('alias l=ls\n\n# Added by Tessro\nexport PATH="$HOME/.local/bin:$PATH"\n')
  expect(await describeCliCommand()).toEqual({ success: true, command: `"${link()}"` })
})

test.each([
  ["the previous version", true],
  ["a version that was removed", false],
])("a symlink to %s is changed to this version", async (_which, isThere) => {
  if (isThere) home.write("tessro/versions/0.1.0/cli/brantlix", "")
  mkdirSync(home.path(".local/bin"), { recursive: true })
  symlinkSync(home.path("tessro/versions/0.1.0/cli/brantlix"), link())
  await autoInstallCli(installed)
  expect(readlinkSync(link())).toBe(wrapper())
  expect(installed).toHaveBeenCalledTimes(isThere ? 0 : 1)
})

test("a command of the user's own isn't replaced, whether it is a file or a symlink", async () => {
  const refusal = { success: false, error: expect.stringContaining(link()) }
  home.write(".local/bin/brantlix", "mine")
  await autoInstallCli(installed)
  expect(home.read(".local/bin/brantlix")).toBe("mine")
  expect(await installCliLink()).toEqual(refusal)

  home.write("own/tool", "mine")
  rmSync(link())
  symlinkSync(home.path("own/tool"), link())
  await autoInstallCli(installed)
  expect(readlinkSync(link())).toBe(home.path("own/tool"))
  expect(await installCliLink()).toEqual(refusal)
  expect(installed).not.toHaveBeenCalled()
  expect(await describeCliCommand()).toEqual({ success: true, command: `"${wrapper()}"` })
})
