/*
 * Writes 300 skills into a new home, starts the application there and times three actions on the
 * skills page. The steps follow each other on the same page: the first leaves it open for the
 * search, and the search ends with the full list, which the switch needs. Each action waits for a
 * visible result, since `measure` stops its clock when the action resolves.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { startApplication } from "../tests/start-application.ts"
import { timeSteps } from "./measure/time-steps.ts"

export const name = "The skills page with 300 skills"

export async function run(): Promise<string> {
  const home = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  writeSkills(join(home, ".brantlix/skills"))
  const application = await startApplication(home, {})
  const { page } = application
  const rows = page.getByTestId("skill-row")
  const search = page.getByRole("searchbox")
  const { lines, measure } = timeSteps(page)
  try {
    // Runs before each opening and outside the measured time. Without it, the page would already
    // be open from the second run on.
    const leave = async () => {
      await page.getByTestId("sidebar-nav-settings").click()
      await page.waitForTimeout(500)
    }
    const open = async () => {
      await page.getByTestId("sidebar-nav-skills").click()
      await rows.first().waitFor()
    }
    await measure("opening the page", open, leave)
    await measure("typing a search and taking it back", async () => {
      // Nine characters, which the nine Backspaces below take back.
      await search.pressSequentially("skill 123")
      // No second row means that the list is filtered: of the names from 0 to 299, just "Skill
      // 123" contains the text.
      await rows.nth(1).waitFor({ state: "detached" })
      for (let key = 0; key < 9; key++) await search.press("Backspace")
      // The row with index 250 exists once at least 251 are back. It is far down the list, so it
      // need only be attached.
      await rows.nth(250).waitFor({ state: "attached" })
    })
    await measure("turning a switch", async () => {
      const first = rows.getByRole("switch", { disabled: false }).first()
      await first.click()
      await page.locator("[aria-busy=true]").waitFor({ state: "detached" })
    })
  } finally {
    await application.quit()
  }
  // `measure` has added one line per action to this array.
  return lines.join("\n")
}

function writeSkills(folder: string): void {
  for (let number = 0; number < 300; number++) {
    const skill = join(folder, `sample-${number}`)
    mkdirSync(skill, { recursive: true })
    writeFileSync(
      join(skill, "SKILL.md"),
      `---\nname: Skill ${number}\ndescription: Sample number ${number}, which fills the list.\n---\n`,
    )
  }
}
