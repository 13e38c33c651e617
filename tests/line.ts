import { createSocket, type Socket } from 'node:dgram';
import { once } from 'node:events';
import type { Person } from './town';

/** Where a browser takes sound. */
interface Way {
  address: string;
  port: number;
}

/**
 * A line between the calls of two people, which can be cut or lose some of what it carries. Each browser is told to send
 * to a socket of ours in place of the other browser. It has to stand before their pages open.
 */
export async function startLine(one: Person, other: Person) {
  const line = { cut: false, loss: 0 };
  const ends = await Promise.all([one, other].map(openEnd));
  const [first, second] = ends as [End, End];
  carry(first, second);
  carry(second, first);

  async function openEnd({ context }: Person) {
    const socket = createSocket('udp4').bind();
    await once(socket, 'listening');
    return { context, socket, way: undefined as Way | undefined };
  }

  /** What arrives for `to` goes on to its browser, as if it came from the socket that stands for `from`. */
  function carry(from: End, to: End) {
    to.socket.on('message', (packet) => {
      if (!line.cut && Math.random() >= line.loss && to.way) from.socket.send(packet, to.way.port, to.way.address);
    });
  }

  for (const [to, from] of [
    [first, second],
    [second, first],
  ] as const) {
    // The browser of `to` hears of a way to `from`.
    await to.context.exposeFunction('overLine', (candidate: string) => {
      const parts = candidate.split(' ');
      const [, , protocol, , address = '', port] = parts;
      if (protocol !== 'udp' || !/^\d+(\.\d+){3}$/.test(address)) return '';
      from.way = { address, port: Number(port) };
      parts[5] = String(from.socket.address().port);
      return parts.join(' ');
    });
    await to.context.addInitScript(() => {
      const { overLine } = window as unknown as { overLine(candidate: string): Promise<string> };
      type Own = Record<'addIceCandidate' | 'setRemoteDescription', (this: RTCPeerConnection, told: object) => Promise<void>>;
      const { addIceCandidate, setRemoteDescription } = RTCPeerConnection.prototype as Own;
      RTCPeerConnection.prototype.addIceCandidate = async function (way?: RTCIceCandidateInit | null) {
        const candidate = await overLine(way?.candidate ?? '');
        if (candidate) await addIceCandidate.call(this, { ...way, candidate });
      };
      RTCPeerConnection.prototype.setRemoteDescription = function ({ type, sdp = '' }: RTCSessionDescriptionInit) {
        return setRemoteDescription.call(this, { type, sdp: sdp.replace(/^a=candidate.*\r\n/gm, '') });
      };
    });
  }

  return {
    /** Nothing gets through any more, neither sound nor requests, until it is mended. */
    async cut(offline = true) {
      line.cut = offline;
      await Promise.all(ends.map(({ context }) => context.setOffline(offline)));
    },
    lose(share: number) {
      line.loss = share;
    },
    close() {
      for (const { socket } of ends) socket.close();
    },
  };
}

interface End extends Pick<Person, 'context'> {
  socket: Socket;
  way: Way | undefined;
}
