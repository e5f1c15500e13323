const main = document.querySelector("main")
const away = document.querySelector("#away")
let shown = ""

async function refresh() {
  // The part behind "#" never leaves the browser by itself: the key is in no log.
  const token = new URLSearchParams(location.hash.slice(1)).get("token") ?? ""
  for (const link of document.links) link.hash = location.hash
  try {
    const headers = { Authorization: `Bearer ${token}` }
    const content = await (await fetch(`/content${location.pathname}`, { headers })).text()
    // What is as it was keeps the reader's place and selection.
    if (content !== shown) main.innerHTML = content
    shown = content
    away.hidden = true
  } catch {
    away.hidden = false
  }
}

for (const link of document.links) if (link.pathname === location.pathname) link.ariaCurrent = "page"
addEventListener("hashchange", refresh)
setInterval(() => document.hidden || refresh(), 5000)
refresh()
