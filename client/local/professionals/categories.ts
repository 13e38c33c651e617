import { PRO_CAT_LABEL } from '../../../common/professionals';

/** What people look for first: a category, and the words that narrow it. */
export const PRO_CATEGORIAS = [
  { cat: 'obras', nome: 'Obras & Reformas', q: 'obras', ico: 'hard-hat' },
  { cat: 'domestico', nome: 'Serviços do Lar', q: 'lar', ico: 'house' },
  { cat: 'obras', nome: 'Pintor & Acabamento', q: 'pintor', ico: 'palette' },
  { cat: 'empresas', nome: 'Mecânica & Auto', q: 'mecânico', ico: 'wrench' },
  { cat: 'obras', nome: 'Eletricista & Solar', q: 'eletricista', ico: 'zap' },
  { cat: 'saude', nome: 'Saúde & Cuidados', q: 'saúde', ico: 'heart' },
  { cat: 'juridico', nome: 'Advocacia & Contábil', q: 'juridico', ico: 'briefcase' },
  { cat: 'obras', nome: 'Engenharia & Arquitetura', q: 'engenheiro', ico: 'drafting-compass' },
  { cat: 'obras', nome: 'Encanador & Hidráulica', q: 'encanador', ico: 'droplet' },
  { cat: 'empresas', nome: 'Lojas & Empresas', q: 'empresa', ico: 'store' },
  { cat: 'todas', nome: 'Todas as Categorias', q: '', ico: 'layout-grid' },
];

/** A category's name; one that is not in the list is shown as it came. */
export const categoryLabel = (category: string) => PRO_CAT_LABEL[category as keyof typeof PRO_CAT_LABEL] ?? (category || 'Serviço');
