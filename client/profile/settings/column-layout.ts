import { deviceStorage } from '../../shell/device/storage';
import { $ } from '../../shell/dom/query';

interface Block {
  id: string;
  on: boolean;
}

const STORAGE_KEY = 'vorale.coluna.direita';

/** The blocks of the right column that people may arrange, in their usual order. */
export const COLUNA_BLOCOS: Record<string, string> = {
  'trending-card': 'Em alta no Brasil',
  'aside-descubra': 'Descubra',
  'aside-onboarding': 'Bem-vindos à sua cidade',
  'aside-online': 'Online agora',
  'aside-destaques': 'Destaques da sua cidade',
  'aside-quem-seguir': 'Quem seguir',
  'aside-feira': 'Viviz od Evoz',
  'aside-grupos': 'Grupos',
  'aside-eventos': 'Eventos perto de você',
  'aside-negocios': 'Negócios locais',
  'aside-convidar': 'Convide seus amigos',
};

/** Every block, as this device arranges them. One that the stored layout does not know yet comes last, visible. */
export function colunaConfig(): Block[] {
  const stored = deviceStorage.getJson<Partial<Block>[]>(STORAGE_KEY);
  const known = new Map<string, Block>();
  for (const entry of Array.isArray(stored) ? stored : []) {
    if (entry?.id && Object.hasOwn(COLUNA_BLOCOS, entry.id)) known.set(entry.id, { id: entry.id, on: entry.on !== false });
  }
  for (const id of Object.keys(COLUNA_BLOCOS)) if (!known.has(id)) known.set(id, { id, on: true });
  return [...known.values()];
}

export const salvarColuna = (layout: Block[]) => deviceStorage.setJson(STORAGE_KEY, layout);

/** Arranges the right column. What is not for people to choose comes after it, always visible. */
export function aplicarColuna() {
  const column = $('#column');
  const fixed = column?.querySelectorAll(':scope > section:not([id]), :scope > #aside-boost') ?? [];
  for (const { id, on } of colunaConfig()) {
    const block = column?.querySelector<HTMLElement>(`:scope > #${id}`);
    if (!block) continue;
    block.toggleAttribute('data-off', !on);
    column?.append(block);
  }
  column?.append(...fixed);
}
