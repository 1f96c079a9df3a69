/*
 * Checks the merging of two writers' changes to one marked-up text. Each merge gets the text that
 * both started from, the one that stands now and the one that is wanted. Tables pin down single
 * results, and the undo table runs the same function with the text after the change as the common
 * start. A run of generated edits then checks that no word gets lost or comes back, and the last
 * test bounds the length and the computing time for very long texts.
 */
import { expect, test } from "vitest"
import { LONGEST_TEXT } from "./longest-text"
import { merge, mergeTexts } from "./merge-texts"

/**
 * Both digits 1 stand for the day, one in an attribute and one in the text, so replacing them all
 * yields another consistent date.
 */
const date = '<time startYear="2024" startMonth="5" startDay="1">Wed, May 1, 2024</time>'
/**
 * The blank in the address lets a case replace "a b" in the address alone, and "plan" in the text
 * alone.
 */
const link = '<a href="https://example.org/a b">the plan</a>'
/**
 * The id is the same for each number, and MarkupTable knows a mention by its id. So mentions that
 * differ in by and ts count as one and the same, and the case below expects a single one, with the
 * 4 of the wanted text.
 */
const mention = (by: number) => `<mention class="mention" id="1" by="${by}" ts="${by}"> </mention>`
const address = '<a href="https://x.org">https://x.org</a>'
/**
 * Combining characters: behind one letter they make a single visible character of 601 code units,
 * which must not become costly to compare or be split.
 */
const accents = "\u0303".repeat(600)

// Where both add at the same place, the wanted text's words come first: "call Ann ok. She is ill."
// Where both replace the same word, the wanted one holds: milk, not coffee. A deletion by either
// side holds for what both had seen, but not for what the other has added: with "buy milk" emptied
// and "buy milk today" wanted, "today" is left. Blanks are merged like other characters, so two
// typed at one place both stay, as in "wor  and". Changes within one word are joined if they fit
// together: wrld and word make world.
test.each<[name: string, seen: string, current: string, wanted: string, merged: string]>([
  ["both add at the end", "call Ann", "call Ann. She is ill.", "call Ann ok", "call Ann ok. She is ill."],
  ["both fill an empty text", "", "from the phone", "from the laptop", "from the laptop from the phone"],
  ["both add the same", "milk", "milk and tea", "milk and tea", "milk and tea"],
  ["one adds what the other has added with more", "milk", "milk and tea today", "milk and tea", "milk and tea today"],
  ["the same, behind a comma", "eggs", "milk, eggs", "milkeggs", "milk, eggs"],
  ["one adds before, one behind", "milk", "buy milk", "milk today", "buy milk today"],
  ["one adds where the other takes away", "buy milk today", "buy today", "buy milk and tea today", "buy and tea today"],
  ["both take away", "one two three four", "one three four", "one two four", "one four"],
  ["both take away the end", "row mine yours", "row yours", "row mine", "row"],
  ["one empties what the other goes on with", "buy milk", "", "buy milk today", "today"],
  ["both replace the same word", "tea", "coffee", "milk", "milk"],
  ["each replaces another word", "red green blue", "rot green blue", "red green blau", "rot green blau"],
  ["both write the sentence anew", "buy milk today", "fix the bike now", "pay rent", "pay rent"],
  ["one goes on with half a word", "I wen", "I wen home", "I went to Rome", "I went to Rome home"],
  ["one has gone on with what the other mends", "I wen", "I went home", "I went", "I went home"],
  ["one mends two words, the other one of them", "helo wrld", "hello wrld", "hallo world", "hallo world"],
  ["one makes it bold, the other writes", "call Ann", "<b>call Ann</b>", "call Ann today", "<b>call Ann</b> today"],
  ["each gives a format", "call Ann", "<b>call</b> Ann", "<i>call Ann</i>", "<b><i>call</i></b><i> Ann</i>"],
  ["a format taken off, another given", "<b>a</b> b", "a b", "<b><i>a</i></b> b", "<i>a</i> b"],
  ["both give another time", "at noon in town", "at 10:15pm in town", "at 11:45am in town", "at 11:45am in town"],
  ["both write over a half word behind a time, one in bold", "0:t.", "tt", "tea.<b>now</b>", "tea tt <b>now</b>"],
  ["characters of markup", "a &amp; b", "a &amp; b &lt; c", "x a &amp; b", "x a &amp; b &lt; c"],
  ["lines of a note", "one\ntwo\nthree", "one\nnew\ntwo\nthree", "one\ntwo\nthree\nfour", "one\nnew\ntwo\nthree\nfour"],
  ["a line feed and a word", "one\ntwo", "one\n\ntwo", "one more\ntwo", "one more\n\ntwo"],
  ["both add a link or a date", "on", `on ${date}`, `on ${link}`, `on ${link} ${date}`],
  ["the same date twice, side by side", "on", `on ${date}`, `at ${date} on`, `at ${date} on ${date}`],
  [
    "one changes a link's text, the other its address",
    link,
    link.replace("plan", "old plan"),
    link.replace("a b", "c"),
    link.replace("a b", "c").replace("plan", "old plan"),
  ],
  [
    "one moves a date, the other writes",
    `a ${date}`,
    `a ${date.replaceAll("1", "2")}`,
    `b ${date}`,
    `b ${date.replaceAll("1", "2")}`,
  ],
  ["a tag and an address", "x", "x #to-do", "x https://example.org/a-b?c=d", "x https://example.org/a-b?c=d #to-do"],
  ["markup that nobody can read", "a", "a <b>b", "c a", "c a &lt;b&gt;b"],
  ["markup that only the page could have read", "a", "a <!-- x --><b>b</b>", "c a", "c a <b>b</b>"],
  ["one ends a half word", "wor", "wor ok", "world", "world ok"],
  ["one has typed a blank", "wor", "wor and", "wor ", "wor  and"],
  ["both have typed a blank", "wor", "wor ", "wor ", "wor  "],
  ["both end the same half word, each otherwise", "a b", "a bread", "a butter", "a butter bread"],
  ["each adds a letter to a word", "wrd", "wrld", "word", "world"],
  ["both mend a word, one writes on", "tomorow.", "tomorrow.", "tomorrow. At noon", "tomorrow. At noon"],
  ["both type over the full stop", "Buy milk.", "Buy milk and tea", "Buy milk today", "Buy milk today and tea"],
  ["both change a time", "10:30", "11:30", "10:45", "10:45"],
  ["one replaces a word, the other writes several", "M: pasta", "M: fish and rice", "M: pizza", "M: pizza and rice"],
  [
    "both write behind a mention",
    `${mention(2)}`,
    `${mention(3)} at five`,
    `${mention(4)} soon`,
    `${mention(4)} soon at five`,
  ],
  ["both write behind an address", "https://x.org", `${address} now`, `${address} at home`, `${address} at home now`],
  ["Thai", "ซื้อนม", "ซื้อนมไข่", "ซื้อนมข้าว", "ซื้อนมข้าวไข่"],
  ["Japanese", "コーヒーを買う", "コーヒーを買う今日", "ミルクコーヒーを買う", "ミルクコーヒーを買う今日"],
  ["a Latin word in Japanese", "iPhoneを買う", "iPhoneケースを買う", "iPhoneを売る", "iPhoneケースを売る"],
  ["a number in Japanese", "10個買う", "10個今日買う", "12個買う", "12個今日買う"],
  ["families", "👨‍👩‍👧 a", "👨‍👩‍👦 a", "👨‍👩‍👧 a b", "👨‍👩‍👦 a b"],
  [
    "one ticks a line, the other adds one",
    "[ ] a\n[ ] b",
    "[ ] a\n[x] b",
    "[ ] a\n[ ] c\n[ ] b",
    "[ ] a\n[ ] c\n[x] b",
  ],
  ["one counts anew, the other adds a line", "2 eggs", "3 eggs", "2 apples\n2 eggs", "2 apples\n3 eggs"],
  ["both delete a line", "milk\nbread\neggs", "milk and tea\neggs", "milk\n2 eggs", "milk and tea\n2 eggs"],
  ["each adds lines", "a", "a\nb\nc", "a\nd", "a\nd\nb\nc"],
  ["one joins two lines, the other goes on with the second", "a\nb", "a b", "a\nb c", "a b c"],
  ["one joins two lines, the other replaces a word", "one\ntwo", "one two", "one\nthree", "one three"],
  ["one parts a line, the other goes on with it", "a b", "a\nb", "a b c", "a\nb c"],
  ["one adds a line above, the other a word in front", "plan", "new\nplan", "my plan", "new\nmy plan"],
  ["one writes two words in place of one, the other goes on", "I don't", "I do not", "I don't know", "I do not know"],
  ["one adds an ending behind an apostrophe", "Ann", "Ann's", "Ann is", "Ann's is"],
  ["one mends a word, the other adds such an ending", "Anm bakes", "Anm's bakes", "Ann bakes", "Ann bakes"],
  ["both add a word in front", "plan", "my plan", "big plan", "big my plan"],
  ["both write in front of a word, one mends his", "fiapple", "fi train apple", "freapple", "fre train apple"],
  ["both write there, one ends his word", "letteroom", "lette phoneroom", "letter room", "letter  phoneroom"],
  ["both write there, one also behind it", "dincall", "din pacall today", "dinner call", "dinner  pacall today"],
  ["both fill an empty note, one with lines", "", "one\ntwo", "three", "three\none\ntwo"],
  ["both put a digit into a number", "10", "100", "110", "110"],
  ["both put a digit behind a number", "10", "100", "105", "105"],
  ["one gives an emoji a colour", "👍", "👍🏽", "👍 ok", "👍🏽 ok"],
  ["both end the same half word, one of them further", "wor", "worl", "world", "world"],
  ["one writes in front of a word that the other deletes", "a comilk b", "a coldmilk b", "a co b", "a cold b"],
  [
    "one writes in front of a word up to which the other deletes",
    "soon train",
    "soon big train",
    "sotrain",
    "so big train",
  ],
  ["the same, with a word that ends like the one before", "cake good", "cake apple good", "cakgood", "cak apple good"],
  ["a word for all, made of their first and last letters", "call my bag door", "call my bag mat", "car", "car mat"],
  ["the same, and the other adds a word", "call my bag door", "call my big bag door", "car", "car big"],
  [
    "more accents than a letter may have",
    "a\u0301\u0302",
    `a\u0301\u0302${accents}`,
    `a${accents}\u0301\u0302`,
    `a${accents}\u0301\u0302`,
  ],
])("%s", (_, seen, current, wanted, merged) => {
  // The arguments are not interchangeable: the third is the side that comes first and prevails.
  expect(mergeTexts(seen, current, wanted)).toBe(merged)
})

// Here the common start is the text after the change, and the wanted one is that before it. From
// "row mine" the undo leads to "row", while somebody else has made it "row mine yours": taking
// away "mine" and keeping "yours" gives "row yours". Where only some of the words have been
// replaced since, the rest is still taken back: "trip in June" becomes "to do June".
test.each<[name: string, before: string, after: string, current: string, undone: string]>([
  ["words that were added", "row", "row mine", "row mine yours", "row yours"],
  ["words that begin as those of others do", "milk", "milk and eggs", "milk and tea and eggs", "milk and tea"],
  ["words that were taken away", "row mine", "row", "row yours", "row mine yours"],
  ["the last word, whose blank was left,", "one two", "one ", "one yours", "one two yours"],
  ["words in front of a half word", "corgo", "corn and chego", "corn and chegolden syrup", "corgolden syrup"],
  ["a word that somebody has replaced since", "tea", "milk", "coffee", "coffee"],
  ["words of which somebody has replaced some since", "pay rent", "get the boots", "buy the shoes", "buy the shoes"],
  ["a word that went with others since", "buy milk now", "buy tea now", "order coffee", "order coffee"],
  ["words of which somebody has replaced the last since", "to do", "trip in May", "trip in June", "to do June"],
  ["a format", "row", "<b>row</b>", "<b>row</b> yours", "row yours"],
])("an undo takes back %s and leaves the words of others", (_, before, after, current, undone) => {
  // With "current", the text that stands now prevails where both sides replace the same words. An
  // undo of tea to milk thus leaves a later coffee alone, where a merge without this argument
  // would bring back tea.
  expect(mergeTexts(after, current, before, "current")).toBe(undone)
})

test.each([
  ["pizza", "rice", true],
  ["pesto", "p", true],
  ["pasta today", "pasta soon", false],
  // Both have mended it.
  ["pastas", "paste", false],
])("tells whether words are lost: %s, %s", (current, wanted, isLost) => {
  // Words that both add are no loss, as both stay. Pesto against p is one: a single letter is too
  // little to pass for a mended pasta.
  expect(merge("pasta", current, wanted).losesWords).toBe(isLost)
})

test("whatever two writers add to a text is there, and what either took away is gone", () => {
  // A fixed start makes the numbers the same in each run of the test, so that a failure can be
  // repeated. The first is 48271, and its remainder by 8 gives the first text seven words.
  let state = 1
  const below = (limit: number) => (state = (state * 48_271) % 2_147_483_647) % limit
  for (let run = 0; run < 1000; run++) {
    const words = Array.from({ length: below(8) }, (_, place) => `word${place}`)
    const kept = new Set(words)
    const added: string[] = []
    // Makes one to four edits in a copy of the words, and notes in the shared kept and added what
    // the merge must hold. Writer a alone takes words away, each at most once, since kept no
    // longer has it afterwards.
    const edited = (writer: string) => {
      const text = [...words]
      for (let count = below(4); count >= 0; count--) {
        const word = `${writer}${count}`
        // This may be one past the last word. The empty string that then stands in for the word
        // isn't in kept, so a word is added.
        const place = below(words.length + 1)
        // Where both replace a word, that of the later one holds.
        if (writer === "a" && below(3) === 0 && kept.has(words[place] ?? ""))
          kept.delete(text.splice(text.indexOf(words[place]!), 1)[0]!)
        else text.splice(below(text.length + 1), 0, added[added.push(word) - 1]!)
      }
      return text.join(" ")
    }
    // Both calls change kept and added, so they must be done before the comparison below reads
    // these.
    const texts = [words.join(" "), edited("a"), edited("b")] as const
    const merged = mergeTexts(...texts)
    // Sorted, because the order of the words isn't checked here. The filter drops the empty
    // strings that doubled blanks or an empty text leave, and the three texts are shown if it
    // fails.
    expect(merged.split(" ").filter(Boolean).sort(), texts.join(" | ")).toEqual([...kept, ...added].sort())
  }
})

test("the longest texts cost no more than a moment, whatever they hold", () => {
  // The 100 characters left free make room for the few that the cases put around the text. A
  // fraction in the count is dropped, so the text never gets longer than intended.
  const fill = (part: string) => part.repeat((LONGEST_TEXT - 100) / part.length)
  // Computing time of this process, in microseconds, so that waiting for other programs doesn't
  // count.
  const start = process.cpuUsage()
  for (const part of ["a ", "\n", "a", "<b>a</b> ", `${link} `, `${"word ".repeat(20)}\n`, "<b>", `a${accents}`]) {
    const text = fill(part)
    // A thousand parts less: 2,000 characters for "a ", but 601,000 for the accented letter.
    const shorter = text.slice(0, -1000 * part.length)
    expect(mergeTexts(text, `x ${shorter} y`, `z ${text} q`).length).toBeLessThanOrEqual(LONGEST_TEXT)
    // The replacement lengthens some texts, "a " to "ab " by half, so they are cut to the limit
    // again, if need be in the middle of a tag.
    const other = text.replaceAll("a", "ab").slice(0, LONGEST_TEXT)
    expect(mergeTexts(text, "word ".repeat(100_000), other).length).toBeLessThanOrEqual(LONGEST_TEXT)
  }
  // Bold lies outside a span, so the span must be closed and opened anew wherever bold begins or
  // ends. With 500 bold words and a class of 500,000 characters, the merged formats would take
  // some 500 million characters, and the result must still keep to the limit.
  const coloured = `<span class="${"x".repeat(500_000)}">${"a ".repeat(500)}</span>`
  expect(mergeTexts("a ".repeat(500), coloured, "<b>a</b> ".repeat(500)).length).toBeLessThanOrEqual(LONGEST_TEXT)
  // Equal words give no hint which belongs to which, and 15,000 against 15,000 make 225 million
  // pairs. Current and wanted text together have 75,000 characters, so a result below 100,000
  // shows that nothing has multiplied.
  expect(mergeTexts("a ".repeat(15_000), "b ".repeat(15_000), "a  ".repeat(15_000)).length).toBeLessThan(100_000)
  // Comparing all words of one of them would take minutes.
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(5000)
})
