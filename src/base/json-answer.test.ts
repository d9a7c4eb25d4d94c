import assert from "node:assert/strict";
import { test } from "node:test";
import { objectIn, parseJson } from "./json-answer.ts";

test("an answer's object is found among what careless models write around and into it", () => {
  const answer = '{"title": "Rent", "risks": ["none, ]"]}';
  const cases: [string, string, object?][] = [
    ["a fence and a greeting", `Sure!\n\`\`\`json\n${answer}\n\`\`\`\nAnything else {or not}?`],
    ["thoughts in braces", `{They said "rent", 5" or so} {"title": "R"} Better: ${answer}`],
    ["a sketch in its thoughts", `<think>So {"title": "...", ...}.</think>\n${answer}`],
    ["an answer among its thoughts", `<think>So: ${answer}</think>`],
    ["a comma after the last entry", '{"title": "Rent", "risks": ["none, ]",\n],\n}'],
    ["line breaks and tabs in a text", '{"title": "a\n\tb \\" c"}', { title: 'a\n\tb " c' }],
    [
      "a quotation that isn't marked",
      '{"title": "Omar said "fine", and left", "b": 1}',
      {
        title: 'Omar said "fine", and left',
        b: 1,
      },
    ],
    [
      "signs that need no mark",
      String.raw`{"title": "It\'s 50\% \«لا\» \u00e9"}`,
      { title: "It's 50% «لا» é" },
    ],
    ["nothing noticed", "{ }", {}],
  ];
  for (const [name, given, expected = JSON.parse(answer)] of cases)
    assert.deepEqual(parseJson(given), expected, name);
});

test("half an object, a list and plain words give no object", () => {
  const cut = '{"title": "draft"} {"title": "Rent", "topics": [{"title": "Rent"}], "decisions": ["Pay';
  for (const given of [cut, '[{"q": "a"}, {"q": "b"}]', "{a thought}", "", null, '{"a": 1 "b"}'])
    assert.equal(objectIn(given), null, String(given));
});
