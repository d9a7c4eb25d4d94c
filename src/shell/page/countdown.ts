import { esc } from "../../base/escape-html.ts";
import { icon } from "../../ui/icons.ts";
import { api } from "../../ui/page/small-windows/api.ts";
import type { CountdownAction } from "../../ui/page/small-windows/channels.ts";
import type { CountdownInfo } from "../../ui/page/small-windows/shown.ts";

/** The page that tells of a call about to be recorded, and lets the person decline. These words stand in for those not sent. */
const WORDS = {
  title: "Recording notice",
  counting: "Recording this <b>{app}</b> call in {n}",
  listenOnly: " (listening only)",
  cancel: "Cancel",
  more: "More",
  notThis: "Not this call",
  never: "Never for {app}",
  cardTitle: "Recording other people can need their consent",
  cardBody:
    "Tell participants this call is recorded. Kavo shows a 10-second notice before it starts, and a red indicator while it records. It never posts into a chat for you.",
  ok: "Understood",
  copy: "Copy “This call is being recorded for minutes”",
  copied: "Copied",
};

const $ = (id: string) => document.getElementById(id)!;
let info: CountdownInfo | undefined;
let words = WORDS;

/** The words' own bold mark is the only markup; an application's name is text, whatever it holds. */
const said = (words: string, n = ""): string =>
  words.replace(/\{(app|n)\}/g, (_, what) => (what === "n" ? n : esc(info?.short || info?.app)));

function openMenu(opens: boolean): void {
  $("menu").hidden = !opens;
  $("line").hidden = opens;
  $("more").innerHTML = icon(opens ? "close" : "dots", opens ? 14 : 16);
  $("more").setAttribute("aria-expanded", String(opens));
}

function showLeft(seconds: number): void {
  const total = info?.seconds || 10;
  const spent = 1 - Math.max(0, seconds) / total;
  $("left").textContent = String(seconds);
  $("arc").setAttribute("stroke-dashoffset", String(100 * spent));
  $("arc").classList.toggle("spent", spent >= 1);
  $("say").innerHTML = said(words.counting, String(seconds));
}

function showPill(): void {
  $("card").hidden = true;
  $("pill").hidden = false;
}

api.on("cd:show", (start) => {
  info = start;
  const given = Object.entries(start.copy ?? {}).filter(([, text]) => text);
  words = { ...WORDS, ...Object.fromEntries(given) };
  const { documentElement: page } = document;
  page.lang = start.lang === "ar" ? "ar" : "en";
  page.dir = page.lang === "ar" ? "rtl" : "ltr";
  document.title = words.title;
  for (const id of ["cancel", "notThis", "cardTitle", "cardBody", "ok"] as const)
    $(id).textContent = words[id];
  $("decline").textContent = words.cancel;
  $("copy").innerHTML = icon("copy", 14) + esc(words.copy);
  $("never").innerHTML = `<span>${said(words.never)}</span>`;
  $("more").title = words.more;
  $("more").setAttribute("aria-label", words.more);
  $("only").textContent = start.listenOnly ? words.listenOnly.trim() : "";
  $("key").textContent = start.cancelKey ?? "";
  openMenu(false);
  showPill();
  showLeft(start.seconds || 10);
  if (!start.firstRun) return;
  $("card").hidden = false;
  $("pill").hidden = true;
});

api.on("cd:tick", (seconds) => {
  if (!info) return;
  showPill();
  showLeft(seconds);
});

const ACTIONS: Record<string, CountdownAction> = {
  cancel: "cancel",
  decline: "cancel",
  notThis: "cancel",
  never: "never",
  ok: "ack",
  copy: "copy",
};
const buttonOf = (target: EventTarget | null) => (target as Element).closest("button")?.id ?? "";
document.addEventListener("click", ({ target }) => {
  const id = buttonOf(target);
  openMenu(id === "more" && $("menu").hidden !== false);
  const action = ACTIONS[id];
  if (action) api.cdAction(action);
  if (action === "copy") $("copy").textContent = words.copied;
});
// In the last moment the window closes before the finger is lifted: the call would be kept, although it was declined.
document.addEventListener("pointerdown", ({ target }) => {
  const action = ACTIONS[buttonOf(target)];
  if (action === "cancel" || action === "never") api.cdAction(action);
});
