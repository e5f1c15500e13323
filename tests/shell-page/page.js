window.keys = []
addEventListener("keydown", event => window.keys.push(event.key))
