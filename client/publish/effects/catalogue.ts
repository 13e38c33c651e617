/** What draws an effect: nothing, a colour filter, or one of the layers over the picture. */
export type Tipo = 'nenhum' | 'gl_cor' | 'beleza' | 'maquiagem' | 'acessorio' | 'particulas';

export interface EfeitoCatalogo {
  id: string;
  nome: string;
  /** The category that it is offered in. */
  cat: string;
  icone: string;
  tipo: Tipo;
  /** How strong it is when somebody chooses it, from 0 to 1. */
  intensidade: number;
  /** The background of its button. */
  preview: string;
}

export const CATEGORIAS = [
  { id: 'para-voce', nome: 'Para você' },
  { id: 'beleza', nome: 'Beleza' },
  { id: 'filtros', nome: 'Filtros' },
  { id: 'maquiagem', nome: 'Maquiagem' },
  { id: 'divertidos', nome: 'Divertidos' },
  { id: 'tendencias', nome: 'Tendências' },
];

const effect = (id: string, nome: string, cat: string, icone: string, tipo: Tipo, intensidade: number, from: string, to: string) => ({
  id,
  nome,
  cat,
  icone,
  tipo,
  intensidade,
  preview: `linear-gradient(135deg, ${from}, ${to})`,
});

/** All effects, in the order in which they are offered. The first one stands in for any that is not here. */
export const CATALOGO_EFEITOS: [EfeitoCatalogo, ...EfeitoCatalogo[]] = [
  { id: 'normal', nome: 'Original', cat: 'para-voce', icone: '✨', tipo: 'nenhum', intensidade: 1, preview: '#000' },
  effect('suave_natural', 'Pele de Seda', 'para-voce', '🌸', 'beleza', 0.75, '#ffb6c1', '#ffe4e1'),
  effect('golden_glow', 'Golden Glow', 'para-voce', '☀️', 'gl_cor', 0.8, '#f7c873', '#e8945a'),
  effect('cinema', 'Cinema', 'para-voce', '🎬', 'gl_cor', 0.85, '#1a3a4a', '#4a9080'),
  effect('coracoes', 'Corações', 'para-voce', '💘', 'particulas', 0.85, '#ff6b9d', '#c44dff'),
  effect('oculos_aviador', 'Óculos Aviador', 'para-voce', '😎', 'acessorio', 1, '#2d2d2d', '#555'),
  effect('suavizacao', 'Suave Natural', 'beleza', '✨', 'beleza', 0.7, '#ffe4e1', '#ffdab9'),
  effect('pele_porcelana', 'Porcelana', 'beleza', '🪞', 'beleza', 0.8, '#fff0f5', '#ffe0ea'),
  effect('iluminacao', 'Luz Estúdio', 'beleza', '💡', 'beleza', 0.75, '#fffde7', '#fff9c4'),
  effect('olhos_vivos', 'Realce Olhos', 'beleza', '👁️', 'beleza', 0.8, '#e3f2fd', '#90caf9'),
  effect('blush_suave', 'Blush Natural', 'beleza', '🍑', 'maquiagem', 0.7, '#ffb3ba', '#ff8fa3'),
  effect('labios_vivos', 'Lábios Rosados', 'beleza', '💄', 'maquiagem', 0.75, '#f06292', '#e91e8c'),
  effect('cinema_teal', 'Cinema Teal', 'filtros', '🎥', 'gl_cor', 0.85, '#1a3a4a', '#2d8065'),
  effect('vintage', 'Vintage 1970', 'filtros', '📼', 'gl_cor', 0.8, '#c9a96e', '#8b6914'),
  effect('retro', 'Retrô 80s', 'filtros', '📻', 'gl_cor', 0.75, '#ff6ec7', '#f9d342'),
  effect('quente', 'Solar Quente', 'filtros', '🌅', 'gl_cor', 0.85, '#ff7043', '#ffb300'),
  effect('frio', 'Breeze Frio', 'filtros', '❄️', 'gl_cor', 0.8, '#4fc3f7', '#0288d1'),
  effect('vibrante', 'Pop Vibrante', 'filtros', '🎨', 'gl_cor', 0.8, '#e040fb', '#ff6d00'),
  effect('suave_bloom', 'Glow Suave', 'filtros', '☁️', 'gl_cor', 0.75, '#f3e5f5', '#e1bee7'),
  effect('preto_branco', 'P&B Clássico', 'filtros', '🏁', 'gl_cor', 0.9, '#424242', '#9e9e9e'),
  effect('alta_definicao', 'Alta Definição', 'filtros', '🔍', 'gl_cor', 0.7, '#263238', '#546e7a'),
  effect('makeup_fresh', 'Fresh Glam', 'maquiagem', '💄', 'maquiagem', 0.8, '#f8bbd0', '#f48fb1'),
  effect('makeup_bronze', 'Sol Bronze', 'maquiagem', '🏖️', 'maquiagem', 0.75, '#cd7f32', '#a0522d'),
  effect('delineador', 'Cat Eyes', 'maquiagem', '🐈', 'maquiagem', 0.8, '#1a1a2e', '#16213e'),
  effect('labios_ruby', 'Batom Rubi', 'maquiagem', '💋', 'maquiagem', 0.85, '#c62828', '#b71c1c'),
  effect('oculos_aviador2', 'Óculos Aviador', 'divertidos', '😎', 'acessorio', 1, '#1a1a1a', '#444'),
  effect('oculos_retro', 'Óculos Vintage', 'divertidos', '🕶️', 'acessorio', 1, '#d4af37', '#8b6914'),
  effect('coroa_flores', 'Coroa Flores', 'divertidos', '🌸', 'acessorio', 0.9, '#f8bbd0', '#c8e6c9'),
  effect('orelhinhas', 'Orelhinhas', 'divertidos', '🐱', 'acessorio', 1, '#fce4ec', '#f8bbd0'),
  effect('brilhos_sparkle', 'Brilhos Mágicos', 'divertidos', '✨', 'particulas', 0.85, '#fffde7', '#fff9c4'),
  effect('chuva_amor', 'Chuva de Amor', 'divertidos', '💖', 'particulas', 0.85, '#fce4ec', '#f06292'),
  effect('cyber_neon', 'Cyberpunk', 'tendencias', '👾', 'gl_cor', 0.8, '#0d0d1a', '#6a0dad'),
  effect('sunset_vibe', 'Sunset Vibe', 'tendencias', '🌇', 'gl_cor', 0.85, '#ff6b35', '#f7c59f'),
  effect('vhs_retro', 'Camcorder VHS', 'tendencias', '📹', 'gl_cor', 0.85, '#2d1b69', '#11998e'),
  effect('noir', 'Noir Mystery', 'tendencias', '🖤', 'gl_cor', 0.9, '#0a0a0a', '#2d2d2d'),
];

/** The number of each colour filter in the program for the graphics card. */
export const GL_FILTER_IDX: Record<string, number> = {
  cinema_teal: 1,
  vintage: 2,
  retro: 3,
  quente: 4,
  frio: 5,
  vibrante: 6,
  suave_bloom: 7,
  preto_branco: 8,
  alta_definicao: 9,
  golden_glow: 10,
  cyber_neon: 11,
  sunset_vibe: 12,
  vhs_retro: 13,
  noir: 14,
  cinema: 15,
};
