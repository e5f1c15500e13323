import type { Incoming } from "./channel.ts"

const english = {
  onlyText: "I only read text, and found none: files, pictures and voice messages don't reach me.",
  tooMuch: "I can't keep up, and have not read your latest messages. Send them again in a few minutes.",
  howToTrust: (id: string, place: string) =>
    `I have no tools in this chat. If I am your own bot, choose "Edit" for me on Tessro's Channels page and add ` +
    `"${id}" to the user IDs (${place}.allowFrom in brantlix.json).`,
  isAtWork: 'I am still at work on this. Write me "stop" to end it.',
  waitsForAnswer:
    "This chat waits for an answer in Tessro: I have asked something there, and go on here once it is answered.",
  howToStop: ' Write me "stop" to end that work.',
  wasInterrupted: "I was interrupted. Send it again to go on.",
  wasStopped: "I was stopped here.",
  /** For a message that was queued behind other work when the sender stopped both. */
  notBegun: "I was stopped before I came to this:",
  saidNothing: "I have nothing to say to this.",
  /** Without the reason, which can contain paths and URLs of the owner. */
  failedForGuest: "I can't answer now. My owner finds the reason in this chat on their own machine.",
}

const languages: Record<string, typeof english> = {
  en: english,
  zh: {
    onlyText: "我只能读文字，而这条消息里没有文字：我收不到文件、图片和语音。",
    tooMuch: "消息太多，我来不及处理，最近几条还没有读。请过几分钟再发一次。",
    howToTrust: (id, place) =>
      `我在此对话中不能使用工具。如果我是你自己的机器人，请在 Tessro 的“频道”页面点击我的“编辑”，` +
      `把“${id}”添加到用户 ID 中（brantlix.json 中的 ${place}.allowFrom）。`,
    isAtWork: "我还在处理。要结束，请给我发“停止”。",
    waitsForAnswer: "此对话正在等待 Tessro 中的回答：我在那里提了一个问题，得到回答后会在这里继续。",
    howToStop: "要结束那项工作，请给我发“停止”。",
    wasInterrupted: "我被中断了。要继续，请再发一次。",
    wasStopped: "已在此处停止。",
    notBegun: "还没处理到这条消息，我就被停止了：",
    saidNothing: "我没有什么要回复的。",
    failedForGuest: "我现在无法回答。我的主人可以在自己电脑上的此对话中看到原因。",
  },
  ja: {
    onlyText: "読めるのは文字だけですが、文字がありませんでした。ファイル、画像、音声は届きません。",
    tooMuch: "処理が追いつかず、最近のメッセージをまだ読んでいません。数分後にもう一度送ってください。",
    howToTrust: (id, place) =>
      `このチャットではツールを使えません。私があなた自身のボットなら、Tessro の「チャンネル」ページで「編集」を選び、` +
      `ユーザーの ID に「${id}」を追加してください（brantlix.json の ${place}.allowFrom）。`,
    isAtWork: "まだ作業中です。中止するには「停止」と送ってください。",
    waitsForAnswer:
      "Tessro で質問をしました。このチャットはその回答を待っていて、回答があればここで続けます。",
    howToStop: "その作業を中止するには「停止」と送ってください。",
    wasInterrupted: "中断されました。続けるには、もう一度送ってください。",
    wasStopped: "ここで停止しました。",
    notBegun: "次のメッセージに取りかかる前に停止しました：",
    saidNothing: "特にお答えすることはありません。",
    failedForGuest:
      "今はお答えできません。理由は、このボットの所有者が自分のパソコンのこのチャットで確認できます。",
  },
  ru: {
    onlyText:
      "Я читаю только текст, а его здесь нет: файлы, изображения и голосовые сообщения до меня не доходят.",
    tooMuch: "Я не успеваю и не прочитал последние сообщения. Отправьте их еще раз через несколько минут.",
    howToTrust: (id, place) =>
      `В этом чате у меня нет инструментов. Если я ваш собственный бот, нажмите «Изменить» рядом со мной на странице ` +
      `«Каналы» в Tessro и добавьте «${id}» в поле с ID пользователей (${place}.allowFrom в brantlix.json).`,
    isAtWork: "Я еще работаю над этим. Чтобы прекратить, напишите мне «стоп».",
    waitsForAnswer:
      "Этот чат ждет ответа в Tessro: я задал там вопрос и продолжу здесь, когда на него ответят.",
    howToStop: " Чтобы прекратить эту работу, напишите мне «стоп».",
    wasInterrupted: "Меня прервали. Чтобы продолжить, отправьте сообщение еще раз.",
    wasStopped: "Здесь меня остановили.",
    notBegun: "Меня остановили раньше, чем я дошел до этого:",
    saidNothing: "Мне нечего на это сказать.",
    failedForGuest: "Сейчас я не могу ответить. Причину мой владелец найдет в этом чате на своем компьютере.",
  },
}

/** Returns the texts that the bot sends without its agent, in a language that the sender of the message reads. */
export const translations = (message: Incoming) => languages[languageOf(message)] ?? english

function languageOf({ text = "", sender: { language } }: Incoming): string {
  const usual = language ?? Intl.DateTimeFormat().resolvedOptions().locale.split("-")[0]!
  if (/[\p{Script=Hiragana}\p{Script=Katakana}]/u.test(text)) return "ja"
  if (/\p{Script=Han}/u.test(text)) return usual === "ja" ? "ja" : "zh"
  // Ukrainian and Serbian have letters that Russian lacks. Their readers get English.
  if (/\p{Script=Cyrillic}/u.test(text)) return usual === "uk" || /[ђ-џґ]/i.test(text) ? "en" : "ru"
  // If the service reports no language, a text of several words gets English here. "ok", "/start" and an image say
  // nothing about the language, so the one of this machine is used.
  return !language && /\p{L}\s+\p{L}/u.test(text) ? "en" : usual
}
