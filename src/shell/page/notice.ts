import { api } from "../../ui/page/small-windows/api.ts";
import { fox } from "./fox.ts";
import { directionOf } from "./texts.ts";

/** The notice pill's page: draws a short notice, or how a rewrite goes, with the fox beside it. */
const $ = (id: string) => document.getElementById(id)!;
const pill = $("pill");
/** So long after a finished rewrite is shown, the fox looks glad. */
const JOY_MS = 780;
let joy: number | undefined;

api.on("view", (view) => {
  clearTimeout(joy);
  if (view.state === "hiding") {
    if (pill.classList.contains("session")) pill.classList.add("leaving");
    else pill.hidden = true;
    return;
  }
  if (view.state === "idle") {
    pill.hidden = true;
    return;
  }
  const isSession = view.state === "session";
  const kind = view.kind ?? "work";
  pill.className = isSession ? `inkpill inknote ${kind}` : "inkpill inknote err";
  $("dot").hidden = isSession;
  $("tib").hidden = !isSession;
  $("tib").innerHTML = isSession ? fox(kind === "fail" ? "fail" : "work") : "";
  if (isSession) {
    // As text: it holds marks that keep ⌘Z together in an Arabic line.
    $("label").textContent = view.label ?? "";
    if (view.sub) {
      const sub = document.createElement("span");
      sub.className = "sub";
      sub.textContent = ` · ${view.sub}`;
      $("label").append(sub);
    }
    // Each note drops in anew: asking for the layout in between lets the same entrance play again.
    void pill.offsetWidth;
    pill.classList.add("session");
    if (kind === "done")
      joy = window.setTimeout(() => {
        $("tib").innerHTML = fox("joy");
      }, JOY_MS);
  } else $("label").textContent = view.error;
  // A meeting's title may begin the line in the other script.
  pill.dir = directionOf($("label").textContent);
  pill.hidden = false;
});
