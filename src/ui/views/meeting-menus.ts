import { COMMON } from "../../words/common.ts";
import { accountDeletionWords } from "../../words/deletion.ts";
import { I, icon } from "../icons.ts";
import type { ListRow, LiveBadge } from "../state/index.ts";
import { menuChoice } from "./menu-choice.ts";
import { orgDot, orgLabel, orgList } from "./organisations.ts";
import { when } from "./shared-pieces.ts";
import { sheetHtml } from "./sheet.ts";
import {
  attrs,
  control,
  esc,
  langOf,
  num,
  obj,
  pbtn,
  rtlAttr,
  type State,
  sc,
  str,
  t,
  tx,
  type Ui,
} from "./toolkit.ts";

type Row = Partial<Pick<ListRow, "id" | "title" | "series" | "shared">> & { deletedAt?: string | null };

/** A meeting in progress can't be deleted, a series is many meetings, and a shared one is its author's. */
export const delOk = (row: Row, badge: LiveBadge | null): boolean =>
  Boolean(row.id) && !badge && !row.series && !row.deletedAt && !row.shared;

type Asked = { id?: unknown; title?: unknown; startedAt?: unknown };
const askPayload = ({ id, title, startedAt }: Asked) => ({
  meetingId: id,
  title: str(title).slice(0, 160),
  startedAt: str(startedAt),
});

/** It only asks. */
export function delBtn(row: Row, ui: Ui): string {
  const { menu } = accountDeletionWords(langOf(ui));
  const options = { cls: "rowdel", title: menu, aria: menu };
  return control(I.trash, "meeting:delete:ask", askPayload(row), options);
}

export function delMeetingHtml(ui: Ui): string {
  const { id, title, startedAt } = obj(ui.delMeet);
  if (!id) return "";
  const lang = langOf(ui);
  const words = accountDeletionWords(lang);
  const cancel = pbtn(words.cancel, "meeting:delete:cancel");
  const danger = { cls: "pbtn danger", primary: true };
  const ok = pbtn(words.ok, "meeting:delete", { meetingId: id }, danger);
  const message = words.msg(str(title).trim() || tx(COMMON.untitled, ui), when(startedAt, lang)?.date);
  return sheetHtml({ key: "delmeet", heading: "dmh", about: "dmm", alert: true }, lang, [
    `<h2 id="dmh">${icon("trash")}${esc(words.title)}</h2><p id="dmm">${esc(message)}</p>`,
    `<div class="row">${cancel}${ok}</div>`,
  ]);
}

/** The small menu at the pointer. */
export function ctxMenuHtml(ui: Ui, state: State): string {
  const menu = obj(ui.ctxMenu) as {
    id?: string;
    title?: string;
    startedAt?: string;
    shared?: boolean;
    filedOrgId?: string;
  };
  if (!menu.id || menu.id === "dm") return "";
  if (menu.shared) return addToMenu(menu, ui, state);
  const words = accountDeletionWords(langOf(ui)).menu;
  const item = `<button type="button" role="menuitem" class="xitem red"${attrs("meeting:delete:ask", askPayload(menu))}>${I.trash}${t(words)}</button>`;
  return menuBox(ui, "", words, item);
}

/** Filing a shared meeting under an own organisation, for those who don't drag it there. */
function addToMenu(menu: { id?: string; filedOrgId?: string }, ui: Ui, state: State): string {
  const orgs = orgList(state);
  const filed = orgs.find(({ id }) => id === menu.filedOrgId);
  const items = orgs.map((org, index) => {
    const words = sc("addToOrg", ui, { org: orgLabel(org, ui) });
    const payload = { meetingId: menu.id, orgId: org.id };
    return menuChoice(orgDot(index) + t(words), org === filed, "share:file", payload);
  });
  const remove = filed
    ? `<hr><button type="button" role="menuitem" class="xitem"${attrs("share:unfile", { meetingId: menu.id })}>${t(sc("removeFromOrg", ui, { org: orgLabel(filed, ui) }))}</button>`
    : "";
  const heading = sc("addToMenu", ui);
  return menuBox(ui, " sharemenu", heading, `<p class="xhead">${t(heading)}</p>${items.join("")}${remove}`);
}

/** The page moves it to its place inside the window. */
function menuBox(ui: Ui, extraClass: string, name: string, items: string): string {
  const { x, y } = obj(ui.ctxMenu);
  const place = `data-x="${Math.round(num(x))}" data-y="${Math.round(num(y))}"`;
  return `<div class="ctxmenu${extraClass}" role="menu" aria-label="${esc(name)}" ${place}${rtlAttr(langOf(ui))}>${items}</div>`;
}
