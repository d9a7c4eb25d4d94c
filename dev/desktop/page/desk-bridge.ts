/** The page named Desktop is the host's own, so it may send and hear anything. */
bridgePort.expose("desk", { send: bridgePort.send, on: bridgePort.on });
