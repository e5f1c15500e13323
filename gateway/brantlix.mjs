console.log("brantlix")
