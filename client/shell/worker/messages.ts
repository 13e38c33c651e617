/** What the server sends to a device. Every field may be missing. */
export interface DadosPush {
  title?: string;
  body?: string;
  icon?: string;
  /** Opened by a tap. */
  url?: string;
  /** A notice takes the place of the one with the same tag. */
  tag?: string;
  /** The tag of notices that are over when this one comes. */
  fecharTag?: string;
  /** Milliseconds since 1970. */
  ts?: number;
  /** What waits to be read; shown on the app's icon. */
  unreadTotal?: number;

  /** Ends the notices with `tag` and shows none. */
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

/** What the background worker tells pages. */
export type MensagemSw =
  | { tipo: 'chamada'; chamada: number | string; de: string; nome: string; picture: string; url?: string }
  | { tipo: 'chamada-encerrada'; chamada: number | string; tag?: string }
  | { tipo: 'abrir-chamada'; chamada: number | string; acao: 'aceitar' | ''; url: string }
  | { tipo: 'abrir-url'; url: string }
  | {
      tipo: 'dm-chegou';
      convId: number | null;
      senderSub: string;
      senderName: string;
      body: string;
      icon: string;
      url: string;
      unreadTotal?: number;
    };
