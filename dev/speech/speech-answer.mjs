/** The sound of a request to whisper-server, as a WAV, and the language it asks for. */
export async function questionOf(request) {
  const form = await new Response(request, { headers: request.headers }).formData();
  const file = form.get("file");
  return {
    wav: file && typeof file !== "string" ? Buffer.from(await file.arrayBuffer()) : undefined,
    language: String(form.get("language") ?? "auto"),
  };
}

/** whisper-server's answer for sentences of one language, each with its text, its first and its last second. */
export function inWhispersWords(sentences, duration, code = "en") {
  const language = code === "ar" ? "arabic" : "english";
  const segments = sentences.map(({ text, start, end }, id) => ({ id, text: ` ${text}`, start, end }));
  return {
    task: "transcribe",
    language,
    duration,
    text: segments.map(({ text }) => text).join(""),
    segments,
    detected_language: language,
    detected_language_probability: 0.99,
    language_probabilities: { [code]: 0.99 },
  };
}
