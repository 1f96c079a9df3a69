// Every npm command begins here: node scripts/run.cjs COMMAND [arguments]. Versions of Node that are too old for the rest
// must be able to read this file, so it has no new syntax.
var wanted = require("../package.json").engines.node.replace(/[^\d.]/g, "")
var current = process.versions.node
var name = process.argv.splice(2, 1)[0]

/** @param {string} a @param {string} b */
function isOlder(a, b) {
  var left = a.split("."),
    right = b.split(".")
  return left[0] === right[0] ? Number(left[1]) < Number(right[1]) : Number(left[0]) < Number(right[0])
}

if (isOlder(current, wanted)) {
  console.error(`Plorin needs Node ${wanted} or newer; this is ${current.split(".").slice(0, 2).join(".")}.`)
  process.exit(1)
}
import(`./${name}.mjs`)
