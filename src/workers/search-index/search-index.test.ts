/*
 * Pins down the order in which items come back, which words a query reaches, and that indexing an
 * item again drops its old words. Each test builds its own index from tuples made by item, so a
 * case states just the fields that matter to it.
 */
import { expect, test } from "vitest"
import { QueryWords } from "../../org/text/query-words"
import type { SearchIndexConfig, SearchIndexItem } from "../messages"
import { SearchIndex } from "./search-index"

const DAY = 86_400
/**
 * The age of the tree in seconds, so a changed value of today means just now. With a window of 360
 * days, a change 350 days ago scores about 0.375 for freshness, one 400 days ago the floor of 0.1.
 */
const today = 1000 * DAY
const config: SearchIndexConfig = {
  dataWordRegExp: QueryWords.indexedRegExp,
  dateJoinedByTreeId: { "-1": Math.floor(Date.now() / 1000) - today },
  starredIds: ["star"],
}

interface Fields {
  id?: string
  name?: string
  note?: string
  completed?: number
  changed?: number
  tree?: number
  level?: number
  children?: number
  layout?: string
}

function item({ id = "item", name = "plan it", tree = -1, level = 1, ...rest }: Fields): SearchIndexItem {
  return [id, name, rest.note, rest.completed, rest.changed, tree, level, rest.children ?? 0, rest.layout]
}

test.each<[why: string, better: Fields, worse: Fields]>([
  ["higher up", { level: 2 }, { level: 3 }],
  ["with children", { children: 1 }, {}],
  ["with many children", { children: 6 }, { children: 5 }],
  ["open", {}, { completed: 0 }],
  ["changed later", { changed: today - DAY }, { changed: today - 30 * DAY }],
  ["changed within a year", { changed: today - 350 * DAY }, { changed: today - 400 * DAY }],
  ["of a known tree", { changed: today }, { changed: today, tree: 7 }],
  ["a heading", { layout: "h2" }, { layout: "board" }],
  ["starred", { id: "star" }, {}],
  ["tagged", { name: "plan #it" }, {}],
  ["with a format", { name: "plan <i>it</i>" }, {}],
  ["shorter", {}, { name: "plan it well" }],
  ["found in the name", { name: "plan it very well" }, { name: "it", note: "plan" }],
  ["found in the name alone", {}, { note: "plan" }],
])("an item that is %s comes first", (_, better, worse) => {
  // The worse item is indexed first: the sort is stable, so two name matches with equal scores
  // would leave it in front and fail the case.
  const items = [item({ ...worse, id: "worse" }), item(better)]
  expect(new SearchIndex(items, config).retrieve(["plan"])).toEqual([items[1]![0], "worse"])
})

test.each([
  ["Garden", "gar", true],
  ["regard", "gar", false],
  ["a #garden", "gar", false],
  ["a #garden", "#gar", true],
  ["<b>Gar</b>den", "garden", true],
  ['<a href="https://example.org">site</a> &amp; more', "example", false],
  ["tea &amp; cake", "amp", false],
  ["internationalisation", "internationalisaXYZ", true],
  ["green garden", "gr garden", true],
  ["green garden", "red garden", false],
  ["明日の会議", "会議", true],
  ["明日の会議", "議会", false],
  ["用Excel做表", "excel", true],
  ["用Excel做表", "xcel", false],
  ["ประชุมที่นี่", "ที่นี่", true],
])("in %j the query %j finds something: %s", (name, query, isFound) => {
  // The longest word is looked up and the others must occur in the text: for "red garden" the
  // lookup of "garden" succeeds, then "red" is missing from "green garden".
  const words = new QueryWords(query).splitIntoWords()
  expect(new SearchIndex([item({ name })], config).retrieve(words)).toEqual(isFound ? ["item"] : [])
})

test("an item that is indexed again loses its former words", () => {
  const index = new SearchIndex([item({ name: "old older", note: "stale" })], config)
  // The same id with an empty name: both "old" and "older" must leave the name index, or a search
  // for "old" would still find the former entry.
  index.addTree([item({ name: "", note: "fresh" })], config)
  expect(["old", "stale", "fresh"].map(word => index.retrieve([word]))).toEqual([[], [], ["item"]])
})
