import { PUBLIC_STUN } from '../../../common/ice';
import { wait } from '../../shell/dom/timing';
import { readReply } from '../../shell/net/reply';
import type { DadosConexao } from './records';
import { reachable } from './signals';

let iceServers: RTCIceServer[] = [{ urls: PUBLIC_STUN }];

/** Asks for the servers that help two browsers to reach each other. Without an answer the last ones stay. */
export async function carregarIce() {
  const reply = await readReply(fetch('/api/radio/ice', { signal: AbortSignal.timeout(3000) })).catch(() => null);
  if (reply?.status === 200 && reply.data?.iceServers?.length) iceServers = reply.data.iceServers;
}

/** Gives something to the other side's browser; false where the server could not be reached. */
type Send = (acao: 'oferta' | 'resposta' | 'ice', dados: DadosConexao) => Promise<boolean>;

interface Options {
  /** Whose voice arrives. */
  peer: string;
  send: Send;
  /** None where the person only listens. */
  microphone: MediaStream | null;
  /** Whether this side makes the offers. Exactly one of the two does. */
  offers: boolean;
  /** Told whenever the sound comes or goes. */
  onChange?(state: 'connected' | 'trying' | 'failed'): void;
}

const EARLY = 60;
/** The browser often mends a short cut by itself. */
const HICCUP = 2000;

/** The sound between this browser and another one. */
export class Connection {
  private readonly pc = new RTCPeerConnection({ iceServers });
  private readonly audio = document.createElement('audio');
  /** The other side's ways that arrived before its description. */
  private readonly early: RTCIceCandidateInit[] = [];
  private restoring = false;

  constructor(private readonly options: Options) {
    const { microphone, offers, send } = options;
    for (const track of microphone?.getAudioTracks() ?? []) this.pc.addTrack(track, microphone as MediaStream);
    // An answer takes its line from the offer; one added before would not be matched to it.
    if (!microphone && offers) this.pc.addTransceiver('audio', { direction: 'recvonly' });
    this.pc.onicecandidate = ({ candidate }) => candidate && this.insist(() => send('ice', candidate.toJSON()));
    this.pc.ontrack = ({ streams }) => this.play(streams[0]);
    this.pc.onconnectionstatechange = () => this.follow();
  }

  /** Offers to talk. */
  async offer() {
    preferRedundantSound(this.pc);
    await this.pc.setLocalDescription();
    void this.insist(() => this.options.send('oferta', describe(this.pc)));
  }

  async answer(offer: DadosConexao) {
    await this.pc.setRemoteDescription(offer as RTCSessionDescriptionInit);
    preferRedundantSound(this.pc);
    await this.addEarly();
    await this.pc.setLocalDescription();
    void this.insist(() => this.options.send('resposta', describe(this.pc)));
  }

  async accept(answer: DadosConexao) {
    await this.pc.setRemoteDescription(answer as RTCSessionDescriptionInit);
    await this.addEarly();
  }

  async addWay(candidate: DadosConexao) {
    if (this.pc.remoteDescription)
      await this.pc.addIceCandidate(candidate as RTCIceCandidateInit).catch(() => {}); // of an earlier offer
    else if (this.early.length < EARLY) this.early.push(candidate as RTCIceCandidateInit);
  }

  close() {
    this.pc.onconnectionstatechange = null;
    this.pc.close();
    this.audio.srcObject = null;
    this.audio.pause();
    this.audio.remove();
  }

  private async addEarly() {
    for (const candidate of this.early.splice(0)) await this.addWay(candidate);
  }

  /** What does not reach the server is sent again while it is of use. */
  private async insist(send: () => Promise<boolean>) {
    while (this.pc.signalingState !== 'closed' && !(await send())) await wait(500);
  }

  private follow() {
    const { connectionState } = this.pc;
    if (connectionState === 'connected') {
      this.options.onChange?.('connected');
      void this.start();
    } else if (this.isCut() && connectionState !== 'connecting') void this.restore();
  }

  /** Offers anew until there is sound again. A cut of more than some seconds never heals by itself. */
  private async restore() {
    if (this.restoring) return;
    this.restoring = true;
    await wait(HICCUP);
    if (this.isCut()) this.options.onChange?.('trying');
    while (this.options.offers && this.isCut()) {
      await reachable(); // the ways that are found before the line is back lead nowhere
      if (await this.offerAnew().catch(() => false)) await this.settle();
      if (this.isCut()) this.options.onChange?.('failed');
    }
    this.restoring = false;
  }

  private async offerAnew() {
    await this.pc.setLocalDescription(await this.pc.createOffer({ iceRestart: true }));
    return this.options.send('oferta', describe(this.pc));
  }

  /** Gives the other side a minute to answer, for it may be out of reach, and the answer some seconds to bring sound. */
  private async settle() {
    for (let i = 0; i < 120 && this.pc.signalingState === 'have-local-offer'; i++) await wait(500);
    for (let i = 0; i < 10 && this.isCut(); i++) await wait(500);
  }

  private isCut = () => ['disconnected', 'failed', 'connecting'].includes(this.pc.connectionState);

  private play(stream: MediaStream | undefined) {
    if (!stream) return;
    Object.assign(this.audio, { autoplay: true, srcObject: stream });
    this.audio.dataset.peer = this.options.peer;
    document.body.append(this.audio);
    this.audio.onloadedmetadata = () => this.start();
    void this.start();
  }

  /** A browser may refuse to play at first: it wants a tap, or the microphone to be open. */
  private async start(tries = 15) {
    while (tries-- > 0 && this.audio.isConnected) {
      try {
        return await this.audio.play();
      } catch {
        await wait(250);
      }
    }
  }
}

const describe = ({ localDescription }: RTCPeerConnection) => localDescription?.toJSON() as RTCSessionDescriptionInit;

/** Sends every bit of sound twice, a moment apart: on a bad line hardly anything is missing. */
function preferRedundantSound(pc: RTCPeerConnection) {
  const codecs = RTCRtpReceiver.getCapabilities('audio')?.codecs ?? [];
  const isRedundant = ({ mimeType }: { mimeType: string }) => mimeType.toLowerCase() === 'audio/red';
  const preferred = [...codecs.filter(isRedundant), ...codecs.filter((codec) => !isRedundant(codec))];
  for (const line of pc.getTransceivers()) line.setCodecPreferences?.(preferred);
}
