/*
 * Feeds `frontAppName` a plain name, one containing quotation marks and equals signs, and an
 * answer without a name, which gives an empty text.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { frontAppName } from "./mac.ts";

test("the front application's name is read whole, quotation marks and equals signs included", () => {
  assert.equal(frontAppName('"LSDisplayName"="Google Chrome"\n'), "Google Chrome");
  assert.equal(frontAppName('"LSDisplayName"="a="b" c"\n"other"="x"'), 'a="b" c');
  assert.equal(frontAppName('"LSDisplayName"=[ NULL ]'), "");
});
