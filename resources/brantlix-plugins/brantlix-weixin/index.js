export default { id: "brantlix-weixin" }
