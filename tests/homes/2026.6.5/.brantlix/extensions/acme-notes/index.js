export default { id: "acme-notes" }
