import { createSocket, type Socket } from 'node:dgram';
import { once } from 'node:events';
import type { Visitor } from './fixtures';

/** A UDP proxy between the peer connections of several people, which can be cut or drop packets. Start it before their pages open. */
export async function startFlakyProxy(...people: Visitor[]) {
  let isCut = false;
  let dropEvery = 0;
  /** One socket of ours for each address on which a browser receives: the others send to it, and receive from it. */
  const sockets = new Map<string, Socket>();

  function socketFor(address: string, port: number) {
    const known = sockets.get(`${address}:${port}`);
    if (known) return known;
    const socket = createSocket('udp4').bind().unref();
    sockets.set(`${address}:${port}`, socket);
    let count = 0;
    socket.on('message', (packet, from) => {
      const dropped = isCut || (dropEvery > 0 && ++count % dropEvery === 0);
      if (!dropped) socketFor(from.address, from.port).send(packet, port, address);
    });
    return socket;
  }

  for (const { context } of people) {
    await context.exposeFunction('proxyCandidate', async (candidate: string) => {
      const parts = candidate.split(' ');
      const [, , protocol, , address = '', port] = parts;
      if (protocol !== 'udp' || !/^\d+(\.\d+){3}$/.test(address)) return '';
      const isNew = !sockets.has(`${address}:${port}`);
      const socket = socketFor(address, Number(port));
      if (isNew) await once(socket, 'listening');
      parts[5] = String(socket.address().port);
      return parts.join(' ');
    });
    await context.addInitScript(() => {
      const { proxyCandidate } = window as unknown as { proxyCandidate(candidate: string): Promise<string> };
      type Original = Record<'addIceCandidate' | 'setRemoteDescription', (this: RTCPeerConnection, init: object) => Promise<void>>;
      const { addIceCandidate, setRemoteDescription } = RTCPeerConnection.prototype as Original;
      RTCPeerConnection.prototype.addIceCandidate = async function (init?: RTCIceCandidateInit | null) {
        const candidate = await proxyCandidate(init?.candidate ?? '');
        if (candidate) await addIceCandidate.call(this, { ...init, candidate });
      };
      RTCPeerConnection.prototype.setRemoteDescription = function ({ type, sdp = '' }: RTCSessionDescriptionInit) {
        return setRemoteDescription.call(this, { type, sdp: sdp.replace(/^a=candidate.*\r\n/gm, '') });
      };
    });
  }

  async function setCut(cut: boolean) {
    isCut = cut;
    await Promise.all(people.map(({ context }) => context.setOffline(cut)));
  }

  return {
    /** Neither audio nor requests get through until `restore`. */
    cut: () => setCut(true),
    restore: () => setCut(false),
    /** Drops every nth packet in each direction. */
    dropEvery(nth: number) {
      dropEvery = nth;
    },
    close() {
      for (const socket of sockets.values()) socket.close();
    },
  };
}
