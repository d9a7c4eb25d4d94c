import { coalesced } from "../../base/coalesced.ts";
import type { Client } from "../../client/index.ts";
import { phaseOf } from "../../words/meetings-in-progress.ts";
import type { WindowContext } from "../context.ts";
import { dropRows } from "../lists/change-rows.ts";
import { remoteMeeting } from "../minutes/remote-meeting.ts";
import { failureCode } from "../notices.ts";

/** A burst of news becomes one look at once, and one more when it is over. */
const PACE_MS = 400;

/** Hears what the account's other devices do, and brings what the window shows up to date. */
export function createAccountChanges(context: WindowContext) {
  const { client, screen, slices, clock, log } = context;
  let watch: ReturnType<Client["events"]["watchUser"]> | null = null;
  /** Where the next watch goes on. */
  let lastEventId = "";

  async function catchUp(): Promise<void> {
    if (!context.me()) return;
    await slices.home.refreshHome({ quiet: true });
    if (hasUnknownDevice()) await slices.devices.quietDevices();
    if (screen.view === "meetings") await slices.meetingsList.mlRefresh();
    const { remote } = screen;
    if (remote && isOnScreen(remote.id)) await readAgain(remote.id);
    await slices.sharing.notifyShares();
    context.onAccountChange();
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
      const meeting = await client.api.getMeeting(id);
      if (meeting.id === id && isOnScreen(id)) screen.remote = remoteMeeting(context, meeting);
    } catch (error) {
      if (!isOnScreen(id) || slices.sharing.dropIfGone(id, error)) return;
      if (failureCode(error) === "not_found") screen.view = "home";
    }
  }

  const look = coalesced(clock, PACE_MS, () =>
    catchUp().catch((error: unknown) => log("catchup-failed", { code: failureCode(error) })),
  );
  const readTasks = () => void slices.onTime.otRefresh();

  function stop(): void {
    watch?.stop();
    watch = null;
    lastEventId = "";
  }

  return {
    /** Something of the account has changed. */
    lookAgain: () => void look(),
    watchAccount(): void {
      if (!context.me() || watch) return;
      const own = client.events.watchUser({
        lastEventId,
        onChanged({ id, deleted }) {
          if (deleted) dropRows(context, (row) => row.id === id);
          void look();
        },
        onLiveChanged({ id, live }) {
          // The server also tells of each piece that this computer itself sends.
          if (!live || context.current()?.server?.id !== id) void look();
        },
        onShareChanged: slices.sharing.onShareChanged,
        onCommitmentChanged: readTasks,
        onSettingsChanged: () => void client.ontime.refreshSettings(),
        onOpen() {
          // The stream tells nothing of what happened before it opened.
          if (slices.home.sharedTotal() > 0) void slices.sharing.dropWithdrawn();
          void look();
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
    /** For a sign-out, and for a guest who signs in: the next account has an event stream of its own. */
    stop,
  };
}
