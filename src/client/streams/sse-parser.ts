export type SseEvent = {
  /** "message" when the event named none. */
  event: string;
  /** The last id that the stream gave, perhaps with an earlier event. */
  id: string;
  data: string;
};

/** Takes an event stream's text, cut anywhere, and hands each event on once its blank line has come. */
export function createParser(onEvent: (event: SseEvent) => void) {
  let rest = "";
  let name = "";
  let id = "";
  let data: string[] = [];

  function takeLine(line: string): void {
    if (line === "") {
      const event = { event: name || "message", id, data: data.join("\n") };
      const isEvent = name !== "" || data.length > 0;
      name = "";
      data = [];
      if (isEvent) onEvent(event);
      return;
    }
    const [, field, value = ""] = /^([^:]*)(?:: ?(.*))?$/s.exec(line) ?? [];
    if (field === "event") name = value;
    else if (field === "data") data.push(value);
    else if (field === "id") id = value;
  }

  return {
    push(text: string): void {
      rest += text;
      for (;;) {
        const end = /\r\n|\n|\r/.exec(rest);
        // A carriage return at the very end may be the first half of a line end.
        if (!end || (end[0] === "\r" && end.index === rest.length - 1)) return;
        const line = rest.slice(0, end.index);
        rest = rest.slice(end.index + end[0].length);
        takeLine(line);
      }
    },
  };
}
