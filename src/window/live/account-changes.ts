import { coalesced } from "../../base/coalesced.ts";
import type { Client } from "../../client/index.ts";
import { phaseOf } from "../../words/meetings-in-progress.ts";
import type { WindowContext } from "../context.ts";
import { dropRows } from "../lists/held-rows.ts";
import { remoteMeeting } from "../minutes/remote-meeting.ts";
import { failureCode } from "../notices.ts";

/** A burst of news becomes one look at once, and one more when it is over. */
const PACE_MS = 400;

/** Hears what the account's other devices do, and brings what the window shows up to date. */
export function createAccountChanges(context: WindowContext) {
  const { client, screen, slices, clock, log } = context;
  const { api } = client;
  let watch: ReturnType<Client["events"]["watchUser"]> | null = null;
  /** The session that it listens in. A guest's hears nothing of the account that has taken the guest in. */
  let watched = api.generation;
  /** Where the next watch goes on. */
  let lastEventId = "";
  const changed = new Set<string>();
  let isAllChanged = false;
  /** What the lists show of the meeting that runs here, as it was when they were last read for it. */
  let ownShown = "";

  async function catchUp(): Promise<void> {
    const ids = [...changed];
    const isAll = isAllChanged;
    changed.clear();
    isAllChanged = false;
    const { generation } = api;
    const isStill = () => context.me() !== null && api.generation === generation;
    if (!isStill()) return;
    await slices.home.refreshHome(true);
    if (isAll && slices.home.sharedTotal() > 0) await slices.sharing.dropWithdrawn();
    if (hasUnknownDevice()) await slices.devices.quietDevices();
    if (screen.view === "meetings") await slices.meetingsList.mlRefresh();
    const { remote } = screen;
    if (remote && (isAll || ids.includes(remote.id)) && isOnScreen(remote.id)) await readAgain(remote.id);
    if (!isStill()) return;
    await slices.sharing.notifyShares();
    context.onAccountChange(ids);
    context.push();
  }

  const isOnScreen = (id: string) =>
    screen.view === "meeting" && screen.selected === id && screen.remote?.id === id;

  function hasUnknownDevice(): boolean {
    const known = new Set(slices.devices.devices().map(({ id }) => id));
    const rows = [...(slices.home.page()?.recent ?? []), ...slices.meetingsList.rows()];
    return rows.some(
      ({ status, paused, deviceId }) => phaseOf(status, paused) && deviceId && !known.has(deviceId),
    );
  }

  /** The meeting on screen may have got its minutes, or be gone. */
  async function readAgain(id: string): Promise<void> {
    try {
      const meeting = await api.getMeeting(id);
      if (meeting.id === id && isOnScreen(id)) screen.remote = remoteMeeting(context, meeting);
    } catch (error) {
      if (!isOnScreen(id) || slices.sharing.dropIfGone(id, error)) return;
      if (failureCode(error) === "not_found") screen.view = "home";
    }
  }

  const look = coalesced(clock, PACE_MS, () =>
    catchUp().catch((error: unknown) => log("catchup-failed", { code: failureCode(error) })),
  );

  function scheduleChange(id?: string): void {
    if (id) changed.add(id.slice(0, 64));
    else isAllChanged = true;
    void look();
  }

  /** The server also tells of each piece that this computer sends it, and the lists show nothing of those. */
  function onLiveChanged({ id, live, paused }: { id: string; live: boolean; paused?: boolean }): void {
    const own = context.current();
    if (own && live && own.server?.id === id) {
      const shown = JSON.stringify([id, paused, own.title, own.context, own.server.sent]);
      if (shown === ownShown) return;
      ownShown = shown;
    }
    scheduleChange(id);
  }

  const readTasks = () => void slices.onTime.otRefresh();

  return {
    scheduleChange,
    watchAccount(): void {
      if (!context.me() || (watch && watched === api.generation)) return;
      watch?.stop();
      if (watched !== api.generation) lastEventId = "";
      watched = api.generation;
      const own = client.events.watchUser({
        lastEventId,
        onChanged({ id, deleted }) {
          if (deleted) dropRows(context, (row) => row.id === id);
          scheduleChange(id);
        },
        onLiveChanged,
        onShareChanged: slices.sharing.onShareChanged,
        onCommitmentChanged: readTasks,
        onSettingsChanged: () => void client.ontime.refreshSettings(),
        onOpen() {
          // Whatever happened while nobody listened.
          scheduleChange();
          readTasks();
        },
        onGiveUp() {
          if (watch !== own) return;
          lastEventId = own.lastEventId;
          watch = null;
        },
      });
      watch = own;
    },
    forget(): void {
      watch?.stop();
      watch = null;
      lastEventId = "";
      changed.clear();
      isAllChanged = false;
      ownShown = "";
    },
  };
}
