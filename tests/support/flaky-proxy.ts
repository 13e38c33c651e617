import { createSocket, type Socket } from 'node:dgram';
import { once } from 'node:events';
import type { Visitor } from './fixtures';

/**
 * A line between the calls of several people, which can be cut or lose some of what it carries. It has to stand before
 * their pages open.
 */
export async function startFlakyProxy(...people: Visitor[]) {
  let isCut = false;
  let loss = 0;
  /** For each place where a browser takes sound, a socket of ours: others send to it, and hear from it. */
  const doors = new Map<string, Socket>();

  function doorOf(address: string, port: number) {
    const place = `${address}:${port}`;
    const known = doors.get(place);
    if (known) return known;
    const door = createSocket('udp4').bind();
    doors.set(place, door);
    door.on('message', (packet, from) => {
      if (!isCut && Math.random() >= loss) doorOf(from.address, from.port).send(packet, port, address);
    });
    return door;
  }

  for (const { context } of people) {
    await context.exposeFunction('overLine', async (candidate: string) => {
      const parts = candidate.split(' ');
      const [, , protocol, , address = '', port] = parts;
      if (protocol !== 'udp' || !/^\d+(\.\d+){3}$/.test(address)) return '';
      const isNew = !doors.has(`${address}:${port}`);
      const door = doorOf(address, Number(port));
      if (isNew) await once(door, 'listening');
      parts[5] = String(door.address().port);
      return parts.join(' ');
    });
    await context.addInitScript(() => {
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
    async cut(now = true) {
      isCut = now;
      await Promise.all(people.map(({ context }) => context.setOffline(now)));
    },
    /** The share of packets that never arrive. */
    lose(share: number) {
      loss = share;
    },
    close() {
      for (const door of doors.values()) door.close();
    },
  };
}
