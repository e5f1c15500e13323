import type { UiLanguage } from "../../../common/app-settings.ts"

const english = {
  show: "Show Tessro",
  gatewayStatus: "Gateway Status",
  running: "Running",
  quickActions: "Quick Actions",
  openChat: "Open Chat",
  openSettings: "Open Settings",
  checkForUpdates: "Check for Updates...",
  quit: "Quit Tessro",
}

export type TrayLabels = typeof english

export const trayLabels: Record<UiLanguage, TrayLabels> = {
  en: english,
  zh: {
    show: "显示 Tessro",
    gatewayStatus: "网关状态",
    running: "运行中",
    quickActions: "快捷操作",
    openChat: "打开聊天",
    openSettings: "打开设置",
    checkForUpdates: "检查更新...",
    quit: "退出 Tessro",
  },
  ja: {
    show: "Tessro を表示",
    gatewayStatus: "ゲートウェイの状態",
    running: "稼働中",
    quickActions: "クイック操作",
    openChat: "チャットを開く",
    openSettings: "設定を開く",
    checkForUpdates: "アップデートを確認...",
    quit: "Tessro を終了",
  },
  ru: {
    show: "Показать Tessro",
    gatewayStatus: "Состояние шлюза",
    running: "Работает",
    quickActions: "Быстрые действия",
    openChat: "Открыть чат",
    openSettings: "Открыть настройки",
    checkForUpdates: "Проверить обновления...",
    quit: "Выйти из Tessro",
  },
}
