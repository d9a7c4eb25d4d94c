import type { MenuItem } from "../desktop/index.ts";
import { type TrayWords, word } from "../words/tray.ts";

export type TrayParts = {
  /** A release shows only what a customer needs. */
  release: boolean;
  top: MenuItem[];
  engine: MenuItem[];
  current: MenuItem[];
  record: MenuItem[];
  writing: MenuItem[];
  calls: MenuItem[];
  meetings: MenuItem;
  account: MenuItem[];
  dev: MenuItem[];
  quit: MenuItem;
  T: TrayWords;
};

const SEPARATOR: MenuItem = { type: "separator" };

/** The whole tray menu from its parts: their order, the titles of the submenus and the lines between them. */
export function layout(parts: TrayParts): MenuItem[] {
  const { T, release, top, dev } = parts;
  const items: MenuItem[] = [
    ...top,
    ...(top.length > 0 ? [SEPARATOR] : []),
    ...parts.engine,
    ...parts.current,
    ...parts.record,
    ...parts.writing.map((item) => titled(item, T.writing)),
    ...parts.calls.map((item) => titled(item, T.calls)),
    parts.meetings,
    SEPARATOR,
    ...parts.account,
    ...(!release && dev.length > 0 ? [{ label: T.developer, submenu: dev }] : []),
    SEPARATOR,
    parts.quit,
  ];
  return items.filter((item, i) => !isSeparator(item) || (i > 0 && !isSeparator(items[i - 1]!)));
}

const titled = (item: MenuItem, label: string): MenuItem => ("submenu" in item ? { ...item, label } : item);
const isSeparator = (item: MenuItem): boolean => "type" in item && item.type === "separator";

type Organisation = { slug: string; name: string };
type ListedMeeting = {
  id: string;
  title: string;
  status: string;
  org?: string | null;
  startedAt?: number | undefined;
};

type MeetingGroups = {
  list: readonly ListedMeeting[];
  orgs: readonly Organisation[];
  T: TrayWords;
  onOpen: (id: string) => void;
  onFile: (id: string, slug: string, name: string) => void;
  perGroup?: number;
};

/** The latest meetings of each organisation, then those filed nowhere, then those that never had a place. */
export function meetingGroups({ list, orgs, T, onOpen, onFile, perGroup = 6 }: MeetingGroups): MenuItem[] {
  const start = ({ startedAt = 0 }: ListedMeeting) => startedAt;
  const newestFirst = [...list].sort((a, b) => start(b) - start(a));
  const known = new Set(orgs.map((org) => org.slug));
  const isFiled = (meeting: ListedMeeting) => meeting.org !== undefined && meeting.org !== null;

  const menuOf = (meeting: ListedMeeting): MenuItem => {
    const change = orgs.map(({ slug, name }) => ({
      label: name,
      click: () => onFile(meeting.id, slug, name),
    }));
    return {
      label: `${meeting.title} · ${word(meeting.status, T)}`,
      submenu: [
        { label: T.openMeeting, click: () => onOpen(meeting.id) },
        ...(change.length > 0 ? [{ label: T.changeOrg, submenu: change }] : []),
      ],
    };
  };
  const group = (label: string, belongs: (meeting: ListedMeeting) => boolean): MenuItem[] => {
    const submenu = newestFirst.filter(belongs).slice(0, perGroup).map(menuOf);
    return submenu.length > 0 ? [{ label, submenu }] : [];
  };
  return [
    ...orgs.flatMap(({ slug, name }) => group(name, (meeting) => meeting.org === slug)),
    // An organisation that the account doesn't have is as good as none: the meeting waits to be filed.
    ...group(T.unsorted, (meeting) => isFiled(meeting) && !known.has(meeting.org!)),
    ...group(T.earlier, (meeting) => !isFiled(meeting)),
  ];
}
