import { appendFile, mkdir, readFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { app } from "#shell"
import { logger } from "../../core/logger.ts"

const profiles = [
  { shell: "zsh", file: ".zshrc", line: 'export PATH="$HOME/.local/bin:$PATH"' },
  { shell: "fish", file: ".config/fish/config.fish", line: 'fish_add_path "$HOME/.local/bin"' },
  { shell: "", file: ".bashrc", line: 'export PATH="$HOME/.local/bin:$PATH"' },
]

/** Makes new terminals find commands in the user's own folder (`PATH`). Never rejects. */
export async function ensureUserBinOnPath(env = process.env): Promise<void> {
  const home = app.getPath("home")
  if (env.PATH?.split(":").includes(join(home, ".local/bin"))) return
  const { file, line } = profiles.find(({ shell }) => (env.SHELL || "/bin/zsh").includes(shell))!
  const profile = join(home, file)
  try {
    const text = await readFile(profile, "utf8").catch(error => {
      if (error.code === "ENOENT") return ""
      throw error
    })
    if (text.includes(".local/bin")) return
    await mkdir(dirname(profile), { recursive: true })
    await appendFile(profile, `\n# Added by Tessro\n${line}\n`)
    logger.info(`Added ~/.local/bin to PATH in ${profile}`)
  } catch (error) {
    logger.warn("Failed to add ~/.local/bin to PATH:", error)
  }
}
