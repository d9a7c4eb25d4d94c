import type { ServerResponse } from "node:http";

/** A network that wants a sign-in of its own, or a company's filter: a page with status 200. */
export const loginPage = (response: ServerResponse): void =>
  void response
    .writeHead(200, { "Content-Type": "text/html" })
    .end("<html>Please sign in to this network</html>");

/** Points elsewhere so that the request would go there as it is, with all that it carries. */
export const pointingTo =
  (address: string) =>
  (response: ServerResponse): void =>
    void response.writeHead(307, { Location: address }).end();

export const emptyAnswer = (response: ServerResponse): void => void response.writeHead(200).end();
