/** Names for what the town plan lays out. */
const list = (text: string) => text.trim().split(/\s*,\s*/);

export const neighbourhoods = list(`
  Boa Vista, Santo Antônio, Casa Amarela, Jardim das Flores, Vila Nova, Santa Luzia, Alto da Colina, Ponte Velha, São José, Bela Vista,
  Campo Alegre, Graças, Madalena, Várzea, Torre, Santa Rita, Jardim Botânico, Cidade Nova, Encruzilhada, São Pedro, Monte Verde,
  Vila dos Ipês, Espinheiro, Santana, Ladeira Grande, Boa Esperança, Jaqueira, Santo Amaro, Vila Operária, Capim Dourado, Água Fria,
  Laranjeiras, Nova Aliança, Parque das Águas, Rosário, Tamarineira, Glória, Vista Alegre, Barro Vermelho, Porto Seco, Campo Grande,
  Jardim Paulista, Pedra Branca
`);

/** What follows "Rua" or "Praça". */
export const streetNames = list(`
  da Aurora, do Sol, da Glória, da Hora, do Bom Jesus, do Pé de Manga, das Flores, da Saudade, do Cajueiro, das Pitangueiras, do Sabiá,
  das Mangueiras, da Alegria, do Rosário, da Matriz, das Acácias, do Ipê Amarelo, da Feira, do Mercado, das Palmeiras, dos Pescadores,
  do Jasmim, da Harmonia, das Rendeiras, do Chafariz, da Amizade, do Beija-Flor, das Violetas, da Estação, dos Artistas, do Tamarindo,
  da Concórdia, das Andorinhas, do Bonde, da Lua, dos Navegantes, da Padaria, do Jatobá, das Hortênsias, da Paz, do Coreto, das Oliveiras,
  do Bem-te-vi, da União, das Margaridas, dos Oleiros, da Fonte, do Umbuzeiro, das Laranjeiras, da Esperança, do Farol, dos Ferreiros,
  da Cacimba, do Alecrim, das Orquídeas, do Araçá, da Ciranda, dos Tropeiros, do Jequitibá, das Graviolas, da Primavera, do Realejo,
  das Garças, do Recreio, da Roseira, dos Seresteiros, do Cruzeiro
`);

/** What follows "Avenida", and in the country "Estrada". */
export const avenueNames = list(`
  Sete de Setembro, Treze de Maio, Central, Quinze de Novembro, dos Estados, das Nações, do Contorno, Brasil, da Liberdade, Dois de Julho,
  das Américas, Norte, da Independência, dos Trabalhadores, Boa Viagem, Imperial, da República, Atlântica, do Porto, Primeiro de Maio,
  dos Jangadeiros, Sul, da Saudade, do Sertão, dos Ipês, Paulista, do Comércio, das Torres, Vinte de Janeiro, da Integração, do Forte,
  dos Bandeirantes, Beira-Mar, dos Coqueiros, do Engenho, Nordeste, da Abolição, do Imigrante, Tropical, da Serra, do Café
`);
