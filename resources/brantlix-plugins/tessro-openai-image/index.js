export default { id: "tessro-openai-image" }
