/**
 * `append(...nodes)` gives each node a place on the stack, and that overflows at some 65,000 of them. A name of a few
 * hundred kilobytes can hold as many, and anybody who shares a list can write it.
 */
export function appendAll<Parent extends ParentNode>(parent: Parent, nodes: Iterable<Node>): Parent {
  for (const node of nodes) parent.append(node)
  return parent
}
