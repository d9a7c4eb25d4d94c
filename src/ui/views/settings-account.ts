import { inLanguage, type Language } from "../../words/language.ts";
import { ST } from "../../words/settings.ts";
import { I } from "../icons.ts";
import type { AccountView, DeviceView, SettingsView } from "../state/index.ts";
import { plainDate } from "./plain-date.ts";
import { cardHtml } from "./settings-card.ts";
import { nowOf } from "./shared-pieces.ts";
import { avatar, esc, langOf, obj, pbtn, rows, str, t, type Ui } from "./toolkit.ts";

const PROVIDER = { apple: "Apple", google: "Google" } as const;
const PLATFORM: Readonly<Record<string, string>> = { ios: "iPhone", macos: "macOS", windows: "Windows" };

export function accountCardHtml(settings: Partial<SettingsView>, ui: Ui): string {
  const lang = langOf(ui);
  const words = inLanguage(ST, lang);
  const devices = rows(settings.devices);
  const parts = [
    accountHtml(settings.account, lang),
    devices.length
      ? `<h3>${t(words.devices)}</h3><ul class="devs">${devices.map((device) => deviceHtml(device, ui)).join("")}</ul>`
      : "",
    settings.canTurnOff === true
      ? `<div>${pbtn(words.stopServer, "settings:server", { enabled: false })}</div>`
      : "",
    settings.canDeleteAccount === true
      ? `<h3 class="bad">${t(words.del)}</h3><div class="delzone"><p>${t(words.delSub)}</p>${pbtn(words.delBtn, "account:delete:open", undefined, { cls: "pbtn out red" })}</div>`
      : "",
  ];
  return cardHtml("set-account", words.account, parts.join(""));
}

export function accountHtml(account: AccountView | null | undefined, lang: Language): string {
  const words = inLanguage(ST, lang);
  if (!account) return `<p class="ssub">${t(words.notConnected)}</p>`;
  const { guest, meetingsLeft, name, email, provider } = obj(account);
  if (guest === true) {
    const free = Number(meetingsLeft) > 0 ? words.firstFree : words.freeUsed;
    const line = meetingsLeft === null || meetingsLeft === undefined ? "" : `<p>${t(free)}</p>`;
    const signIn = pbtn(words.signIn, "nav", { view: "signin" }, { cls: "pbtn dark" });
    return `<div class="acct"><span class="av me guest" aria-hidden="true">·</span><div><b>${t(words.notSignedIn)}</b>${line}</div>${signIn}</div>`;
  }
  const known = provider && Object.hasOwn(PROVIDER, provider) ? provider : null;
  const lines = [
    str(name) && str(email) ? `<p>${t(email)}</p>` : "",
    known ? `<p>${I[known]}${t(`${words.signedInWith} ${PROVIDER[known]}`)}</p>` : "",
  ];
  return `<div class="acct">${avatar(str(name) || str(email) || "?", "me")}<div><b>${t(str(name) || str(email) || words.signedIn)}</b>${lines.join("")}</div>${pbtn(words.signOut, "signout")}</div>`;
}

function deviceHtml({ id, name, platform, current, lastSeenAt }: Partial<DeviceView>, ui: Ui): string {
  const lang = langOf(ui);
  const words = inLanguage(ST, lang);
  const about = [
    `<bdi>${esc(PLATFORM[str(platform)] ?? str(platform))}</bdi>`,
    current === true ? words.thisDevice : "",
    str(lastSeenAt) && `<bdi>${esc(plainDate(lastSeenAt, lang, nowOf(ui)))}</bdi>`,
  ].filter(Boolean);
  // On this computer signing out asks first while a meeting records; ending the session from afar would not.
  const options = { cls: "pbtn ghost" };
  const out =
    current === true
      ? pbtn(words.signOut, "signout", undefined, options)
      : pbtn(words.signOut, "device:revoke", { id, deviceId: id }, options);
  return `<li class="dev"><b>${t(name)}</b><small>${about.join(" · ")}</small>${out}</li>`;
}
