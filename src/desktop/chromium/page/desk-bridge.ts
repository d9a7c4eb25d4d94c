bridgePort.expose("desk", { send: bridgePort.send, on: bridgePort.on });
