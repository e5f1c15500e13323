export function SettingsPage() {
  return <div id="settings-page" />
}
