import type { Capture } from '../../shell/device/capture';
import type { PeerLink } from '../../shell/rtc/peer-link';
import type { EstadoSala } from './records';

/** The other person of a call. */
export interface Peer {
  peerSub: string;
  peerNome: string;
  /** Of whoever calls: the name alone may say anything. Whom somebody calls, they have chosen. */
  peerHandle?: string;
  peerPicture: string | null;
}

/** A call with one person, from the first ring to its end. */
export interface Ligacao extends Peer {
  id: string;
  /** It rings there, it rings here, or it was answered. */
  fase: 'chamando' | 'recebendo' | 'ativa';
  /** Aborted when the call ends on this page, which releases everything that it holds. */
  lifetime: AbortController;
  /** Set from the moment that this page answers or is answered. */
  micPromise?: Promise<Capture | null>;
  microphone?: Capture | null;
  mudo: boolean;
  link?: PeerLink;
  /** Whether the server took this page's "aceitar". Every tab of the callee gets the offer; only that one may answer it. */
  accepted?: Promise<boolean>;
}

/** The connection to one other member of a voice room. */
export interface RoomPeer {
  /** The member's stay that it was made for. */
  entrouEm: number;
  link: Promise<PeerLink | undefined>;
  audio: HTMLAudioElement;
  lifetime: AbortController;
  /** Neither hears the other: there is no connection, or no longer. */
  isDown?: boolean;
}

/** The voice room that the person is in. It lasts while they look at other views. */
export interface Sala extends EstadoSala {
  grupo: number;
  eu: string;
  /** Identifies the stay that this page began. */
  entrouEm: number;
  /** Aborted when the page leaves the room. */
  lifetime: AbortController;
  /** Connections wait for it: one that is made without the track would never carry it. */
  micPromise: Promise<Capture | null>;
  microphone?: Capture | null;
  peers: Map<string, RoomPeer>;
  /** Another feature has the microphone. */
  suspended: boolean;
  /** Because of that or of a call, the room neither hears nor is heard. */
  paused: boolean;
  /** "Parar de falar" is on its way to the server. */
  closingVoice: boolean;
}

/** The voice module's state: a page has at most one call and one room. */
export const voice = {
  /** The poll's cursor; null asks for what happens from now on. */
  desde: null as number | null,
  ligacao: null as Ligacao | null,
  sala: null as Sala | null,
  /** The group whose page last drew the voice card. */
  grupoAlvo: 0,
};
