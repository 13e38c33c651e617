/** What the server sends to the shell. */

/** The signed-in account. */
export interface User {
  /** Names the account everywhere; means nothing by itself. */
  sub: string;
  name: string;
  /** The handle, without its "@". */
  username: string;
  picture: string | null;
  badge: Badge | null;
  /** The slug of the person's own city. */
  city: string;
  email: string;
  phone: string;
  birthdate: string;
  gender: string;
  address: string;
  state: string;
  /** JSON text: nome, quadra, bloco, apto, complemento. */
  address_extra: string | null;
  painel: { permissoes: string[] } | null;
  allowMediaDownload: boolean;
  /** False for somebody who came through a sign-in provider, which knows little, and has not given the rest. */
  profileDone: boolean;
}

export type Badge = 'azul' | 'douro' | 'embaixador';

/** Whether somebody appears online; nothing where they have never chosen. */
export interface PresenceChoice {
  online?: boolean;
}

/** A city of the network. "todas" stands for the whole country and is none of them. */
export interface City {
  /** "<name>-<uf>" */
  slug: string;
  name: string;
  uf?: string;
  /** Its middle. */
  lat?: number;
  lng?: number;
}

/** The reply of "/api/upload": the file as the server keeps it. */
export interface UploadResult {
  key: string;
  url: string;
  /** A video's still picture. */
  posterUrl?: string;
  mime: string;
  name: string;
  size: number;
  width: number | null;
  height: number | null;
  /** Seconds, for what plays. */
  duration: number | null;
}

/** Which tiles the maps of this server draw. */
export interface GeoConfig {
  ok?: boolean;
  /** The server's own; besides {z}, {x} and {y} the template may hold {theme}. */
  tiles?: { urlTemplate: string; attribution?: string };
  mapbox?: { publicToken: string; style?: string };
}

/** Where else the app can be had, as the server's settings say. */
export interface DownloadInfo {
  android?: {
    playStoreUrl?: string;
    /** Whether the server has the native package. */
    disponivel?: boolean;
    url?: string;
    tamanhoMB?: number;
  };
  ios?: { appStoreUrl?: string };
}

/** What the server sends to a device. Every field may be missing. */
export interface DadosPush {
  title?: string;
  body?: string;
  icon?: string;
  /** Opened by a tap. */
  url?: string;
  /** A notification takes the place of the one with the same tag. */
  tag?: string;
  /** The tag of notifications that are over when this one comes. */
  fecharTag?: string;
  /** Milliseconds since 1970. */
  ts?: number;
  /** What waits to be read; shown on the app's icon. */
  unreadTotal?: number;

  /** Ends the notifications with `tag` and shows none. */
  close?: boolean;
  /** With `close`: the call was answered, so it goes on. */
  atendida?: boolean;

  /** Somebody calls. */
  call?: boolean;
  chamada?: number | string;
  de?: string;
  nome?: string;
  picture?: string | null;
  /** When it stops ringing. */
  expiraEm?: number;

  /** Somebody wrote. */
  dm?: boolean;
  kind?: string;
  convId?: number;
  senderSub?: string;
  senderName?: string;
}

/** Whose password a link changes, and where somebody writes to whom it has reached by mistake. */
export interface LinkOwner {
  name: string;
  username: string;
  contato: string;
}

/** An account that is signed in on this device. */
export interface ContaConectada {
  sub: string;
  nome: string;
  username: string;
  picture: string | null;
  /** It is the one in use. */
  atual: boolean;
  bloqueado: boolean;
}

export interface Provider {
  /** The part of its address that names it. */
  id: string;
  nome: string;
  /** What its button says, if not the usual. */
  rotulo?: string;
}

export interface ProvidersReply {
  providers?: Provider[];
  brenmoor?: boolean;
  contato?: string;
  sac?: string;
}

/** A charge to be paid by Pix. */
export interface PixCharge {
  paymentId: string;
  /** The code that people copy into their bank's app. */
  pixCode: string;
  /** The same code as a PNG picture in base64. Older screens read it by its second name. */
  pixQr: string;
  qrCodeBase64: string;
  /** In reais. */
  valor: number;
  /** No money moves: the payment service runs in its test mode. */
  isMock: boolean;
}

/** A charge from before, which may have been paid. */
export interface EarlierCharge extends PixCharge {
  criada: number;
  /** What it is for, in words. */
  para: string;
}
