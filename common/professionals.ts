/** The five areas of the professionals, and what people read for each. */
export const PRO_CAT_LABEL = {
  obras: 'Obras & Reformas',
  juridico: 'Jurídico & Finanças',
  domestico: 'Serviços do Lar',
  saude: 'Saúde & Bem-estar',
  empresas: 'Empresas & Marcas',
};

export type ProCategory = keyof typeof PRO_CAT_LABEL;

export const PRO_CATEGORIES = Object.keys(PRO_CAT_LABEL) as [ProCategory, ...ProCategory[]];
