import type { ItemLido } from '../../../../client/trazi/records';

/** "R$ 18", "18,90", "1.250,00", "18.90": a number alone could be a size or a quantity. */
const PRICE = String.raw`(?:R\$\s*(\d{1,3}(?:\.\d{3})+(?:,\d{2})?|\d{1,5}(?:[.,]\d{2})?)|(\d{1,3}(?:\.\d{3})+,\d{2}|\d{1,5}[.,]\d{2}))`;
/** An item: its name, perhaps dots or a dash, and a price at the end. */
const ITEM = new RegExp(String.raw`^(.*?\p{L}.*?)[\s.·…_:=~*–—-]+${PRICE}\s*(?:reais|cada|un\.?|[^\p{L}\d]*)$`, 'iu');
/** Who wrote it and when, as a copied conversation begins each message. */
const SENDER = /^(?:\[\d[^\]]{6,22}\]|\d{1,2}\/\d{1,2}\/\d{2,4},? \d{1,2}:\d{2} -)[^:]{1,60}: ?/;
const BULLET = /^(?:[\s•·*>–—-]|\p{Extended_Pictographic}|\ufe0f)+/u;

/** No item is longer, and the longer a line, the more ways there are to look for one in it. */
const MAX_LINE = 300;
const MAX_NAME = 80;
const MAX_CATEGORY = 40;

const reaisOf = (price: string) =>
  Number(/\.\d{3}(\D|$)/.test(price) ? price.replaceAll('.', '').replace(',', '.') : price.replace(',', '.'));

/** Whether a line without a price names what follows it: in capitals, with a colon, or a few words above an item. */
function isHeading(line: string, next: string | undefined, followsItem: boolean) {
  if (!/\p{L}{2}/u.test(line) || /,|[.!?]$/.test(line)) return false;
  if (line === line.toUpperCase() || line.endsWith(':')) return true;
  const maxWords = followsItem ? 2 : 4; // more would be what the item above is made of
  return !/\d/.test(line) && !!next && ITEM.test(next) && line.split(/\s+/).length <= maxWords;
}

/** The items of a menu written as text, one on each line with its price at the end. Whatever else it says is left out. */
export function readMenu(text: string): ItemLido[] {
  const lines = text
    .split('\n')
    .map((line) => line.trim().replace(SENDER, '').replace(BULLET, '').replaceAll('*', '').trim())
    .filter((line) => line.length <= MAX_LINE);
  const items: ItemLido[] = [];
  let categoria = '';
  let followsItem = false;
  for (const [i, line] of lines.entries()) {
    const [, nome = '', marked, plain] = ITEM.exec(line) ?? [];
    const preco = reaisOf(marked ?? plain ?? '');
    if (nome && preco > 0) items.push({ nome: nome.slice(0, MAX_NAME).trim(), preco, ...(categoria && { categoria }) });
    else if (isHeading(line, lines.slice(i + 1).find(Boolean), followsItem))
      categoria = line.replace(/:$/, '').slice(0, MAX_CATEGORY).trim();
    followsItem = !!nome;
  }
  return items;
}
