/** The five areas of the professionals, and what people read for each. */
export const PRO_CAT_LABEL = {
  obras: 'Obras & Reformas',
  juridico: 'Jurídico & Finanças',
  domestico: 'Serviços do Lar',
  saude: 'Saúde & Bem-estar',
  empresas: 'Empresas & Marcas',
};
