export default { id: "tessro-doubao-search" }
