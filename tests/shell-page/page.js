window.keys = []
addEventListener("keydown", event => window.keys.push(event.key))

const noteFiles = files => {
  window.paths = Array.from(files, window.desktopBridge.getPathForFile)
}
const area = document.querySelector("textarea")
area.addEventListener("dragover", event => event.preventDefault())
area.addEventListener("drop", event => {
  event.preventDefault()
  noteFiles(event.dataTransfer.files)
})
addEventListener("change", event => noteFiles(event.target.files ?? []))
