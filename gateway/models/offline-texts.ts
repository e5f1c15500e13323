/** What the offline agent says, in the languages of the application. */

export interface OfflineTexts {
  introduction: string
  commands: string
  failed: string
  addModel: string
  /** Used if the settings can't be read. */
  correctFile(file: string, reason: string): string
}

const english: OfflineTexts = {
  introduction:
    "I am the built-in offline agent, not a language model. I can list, read and write the files of this folder: send " +
    "`help` to see how.",
  commands: `I understand:

- \`list\` or \`list <folder>\` shows the files of a folder
- \`read <file>\` shows a file
- \`write <file>\` writes the text on the following lines to a file
- \`help\` shows this list`,
  failed: "That did not work:",
  addModel: "To talk to a real model, add one in Settings → AI Providers.",
  correctFile: (file, reason) =>
    `To talk to a real model, correct \`${file}\` first, which cannot be read: ${reason}.`,
}

const chinese: OfflineTexts = {
  introduction:
    "我是内置的离线智能体，不是语言模型。我可以列出、读取和写入此文件夹中的文件：发送 `help` 查看用法。",
  commands: `我能执行以下命令：

- \`list\` 或 \`list <文件夹>\`：列出文件夹中的文件
- \`read <文件>\`：显示文件内容
- \`write <文件>\`：将后面各行的文字写入文件
- \`help\`：显示此列表`,
  failed: "操作失败：",
  addModel: "要与真正的模型对话，请在“设置”的“AI 服务商”中添加。",
  correctFile: (file, reason) => `要与真正的模型对话，请先修正无法读取的文件 \`${file}\`：${reason}`,
}

const japanese: OfflineTexts = {
  introduction:
    "内蔵のオフラインエージェントです。言語モデルではありません。このフォルダのファイルの一覧表示、読み取り、書き込みができます。" +
    "使い方は `help` と送信すると表示されます。",
  commands: `次のコマンドを使えます。

- \`list\` または \`list <フォルダ>\`: フォルダ内のファイルを一覧表示
- \`read <ファイル>\`: ファイルの内容を表示
- \`write <ファイル>\`: 次の行からのテキストをファイルに書き込み
- \`help\`: この一覧を表示`,
  failed: "実行できませんでした:",
  addModel: "AI モデルと会話するには、「設定」の「AI プロバイダー」でモデルを追加してください。",
  correctFile: (file, reason) =>
    `AI モデルと会話するには、まず読み取れないファイル \`${file}\` を修正してください: ${reason}`,
}

const russian: OfflineTexts = {
  introduction:
    "Я встроенный офлайн-агент, а не языковая модель. Могу показать файлы этой папки, прочитать или записать файл. " +
    "Как это сделать, подскажет `help`.",
  commands: `Я понимаю такие команды:

- \`list\` или \`list <папка>\` показывает файлы в папке
- \`read <файл>\` показывает файл
- \`write <файл>\` записывает в файл текст со следующих строк
- \`help\` показывает этот список`,
  failed: "Не получилось:",
  addModel: "Чтобы общаться с настоящей моделью, добавьте ее в разделе «Настройки» → «Провайдеры ИИ».",
  correctFile: (file, reason) =>
    `Чтобы общаться с настоящей моделью, сначала исправьте файл \`${file}\`, который не удается прочитать: ${reason}.`,
}

/** Guesses the user's language from what they write, the only sign of it here. A few foreign words don't matter. */
export function textsFor(userText: string): OfflineTexts {
  const count = (pattern: RegExp) => userText.match(pattern)?.length ?? 0
  const latin = count(/\p{Script=Latin}+/gu)
  const cyrillic = count(/\p{Script=Cyrillic}+/gu)
  const kana = count(/[\p{Script=Hiragana}\p{Script=Katakana}]/gu)
  const eastAsian = kana + count(/\p{Script=Han}/gu)
  if (eastAsian > latin) return kana ? japanese : chinese
  // Other languages are written in Cyrillic, too, and their readers would rather read English.
  return cyrillic > latin && !/[іїєґўј]/i.test(userText) ? russian : english
}
