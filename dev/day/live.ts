import { beginDay, forSeconds } from "./day.ts";

/** Lives the day, tells what happens, and answers what went wrong; an empty list is a good day. */
export async function liveTheDay(say: (line: string) => void): Promise<string[]> {
  const day = await beginDay(say);
  // The application has a process group of its own, which Ctrl+C doesn't reach.
  process.once("SIGINT", () => void day.cleanUp().finally(() => process.exit(130)));
  try {
    await day.record("a meeting begins; the speech server is slow, and dies at a piece");
    await forSeconds(70);
    await day.pause("a pause of 45 seconds");
    await forSeconds(45);
    await day.resume();
    await forSeconds(15);
    await day.pressEnd("End is pressed in the window, and taken back after three seconds");
    await forSeconds(3);
    await day.takeEndBack();
    await forSeconds(15);

    await day.loseConnection("the connection is away for two minutes");
    await forSeconds(25);
    await day.stop("the meeting ends");
    await day.record("the next one begins");
    await forSeconds(90);
    await day.findConnection();
    await forSeconds(20);
    await day.closeLid(40);
    await forSeconds(25);

    await day.killAndStart();
    await day.goOn("the window offers the meeting, and it goes on");
    await forSeconds(25);
    await day.fillDisk(40);
    await forSeconds(30);
    await day.stop("the meeting ends");
    await day.recordOthers("the system answers late for the others in a meeting", 30, {
      first: 12,
      away: [],
    });
    await day.takeCall("a call is joined; its other side can't be heard at first, nor twice later", {
      first: 0,
      away: [
        [0, 3],
        [14, 16],
        [32, 38],
      ],
    });
    await day.record("a meeting whose End nobody presses");
    await forSeconds(30);
    await day.leaveRecording();
    return await day.verdict();
  } finally {
    await day.cleanUp();
  }
}
