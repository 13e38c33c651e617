/** What the service worker posts to pages. */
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
