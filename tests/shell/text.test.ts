import { expect, test } from '@playwright/test';
import { ajustarImagem } from '../../client/shell/dom/pictures';
import { emojiBandeiras, fmtCount, fmtDuracao, fmtTime, textoRico } from '../../client/shell/format';
import { html, Markup } from '../../client/shell/html';
import { gerarAvatar } from '../../client/shell/ui/avatar';
import { cleanText } from '../../server/core/validate';

/** What a person would see, with links in brackets. */
const shown = (markup: Markup) =>
  markup.text
    .replace(/<(a|button) [^>]*?(?:href|data-tag)="([^"]*)"[^>]*>(.*?)<\/\1>/g, '[$3|$2]')
    .replace(/<img [^>]*src="([^"]*)"[^>]*>/g, '{$1}');

test('what people write becomes text, links, mentions, tags and flags', () => {
  const cases: [string | null, string][] = [
    [null, ''],
    [`<b>"oi"</b> & 'tchau'`, '&lt;b&gt;&quot;oi&quot;&lt;/b&gt; &amp; &#39;tchau&#39;'],
    [
      'veja https://a.br/x?y=1&z=<2>#fim agora',
      'veja [https://a.br/x?y=1&amp;z=&lt;2&gt;#fim|https://a.br/x?y=1&amp;z=&lt;2&gt;#fim] agora',
    ],
    [`http://a.br/${'b'.repeat(60)}`, `[http://a.br/${'b'.repeat(36)}…|http://a.br/${'b'.repeat(60)}]`],
    ['https://vorale.com.br/seguranca@a.br', '[https://vorale.com.br/seguranca@a.br|https://vorale.com.br/seguranca@a.br]'],
    // What reads like one site opens no other.
    ['https://vorale.com.br@a.br/x', 'https://vorale.com.br@a.br/x'],
    [
      `https://vorale.com.br。${'b'.repeat(40)}.br/x`,
      `[https://vorale.com.br.${'b'.repeat(40)}.br…|https://vorale.com.br。${'b'.repeat(40)}.br/x]`,
    ],
    ['oi,@ana.lima! ana@lima.br', 'oi,[@ana.lima|/perfil?u=%40ana.lima]! ana@lima.br'],
    ['(#SãoJoão) é#não ##nem', '([#SãoJoão|SãoJoão]) é#não ##nem'],
    [
      '🇧🇷🇵🇹 🏴󠁧󠁢󠁳󠁣󠁴󠁿',
      '{/emoji/bandeiras/1f1e7-1f1f7.svg}{/emoji/bandeiras/1f1f5-1f1f9.svg} {/emoji/bandeiras/1f3f4-e0067-e0062-e0073-e0063-e0074-e007f.svg}',
    ],
  ];
  for (const [text, expected] of cases) expect(shown(textoRico(text))).toBe(expected);
  expect(emojiBandeiras(new Markup('sem bandeira')).text).toBe('sem bandeira');
});

test('markup escapes every value, wherever it stands', () => {
  const evil = `"><script>alert(1)</script>`;
  expect(html`<p title="${evil}" class="a ${false}">${evil}${null}${[1, html`<b>${evil}</b>`]}</p>`.text).not.toContain('<script');
  expect(html`<i aria-pressed="${false}" class="x ${false && 'y'}">${false}${0}</i>`.text).toBe('<i aria-pressed="false" class="x ">0</i>');
  expect(html`<p title="${html`<b title="x">`}"></p>`.text).toBe('<p title="&lt;b title=&quot;x&quot;&gt;"></p>');

  const led = (address: string) => html`<a href="${address}"></a>`.text.slice(9, -6);
  const addresses: [string, string][] = [
    ['https://a.br', 'https://a.br'],
    ['/feira', '/feira'],
    [' JavaScript:alert(1)', '#'],
    ['java\nscript:alert(1)', '#'],
    ['data:text/html,<script>', '#'],
    ['vbscript:x', '#'],
  ];
  for (const [typed, safe] of addresses) expect(led(typed)).toBe(safe);
});

test('times, counts, lengths and letters are short and right', () => {
  const minute = 60_000;
  const ago = (minutes: number) => fmtTime(Date.now() - minutes * minute);
  expect([ago(-5), ago(0.9), ago(59.9), ago(60), ago(1439)]).toEqual(['agora', 'agora', '59 min', '1 h', '23 h']);
  expect(ago(1441)).toMatch(/^\d\d de \p{L}{3}\.?$/u);
  expect([999, 1000, 1049, 1500, 2_000_000].map(fmtCount)).toEqual(['999', '1,0 mil', '1,0 mil', '1,5 mil', '2000,0 mil']);
  expect([undefined, Number.NaN, null, 59.6, 125, -3].map(fmtDuracao)).toEqual([
    'tempo indeterminado',
    'tempo indeterminado',
    '0s',
    '1 min',
    '2 min 5s',
    '0s',
  ]);

  const letter = (name: string | null) => decodeURIComponent(gerarAvatar(name)).match(/>([^<]*)<\/text>/)?.[1];
  expect(['ana', '', null, '🦜 Zé', '<b>', '&', '\ud83e'].map(letter)).toEqual(['A', '?', '?', '🦜', '&lt;', '&amp;', '\ufffd']);
});

test('pictures of the media store are offered in the widths that the screen may need', () => {
  const offered = (src: string, width = '', className = '') => {
    const image = { dataset: {}, srcset: '', classList: { contains: (name: string) => name === className } };
    ajustarImagem(Object.assign(image, { getAttribute: (name: string) => (name === 'src' ? src : width) }) as unknown as HTMLImageElement);
    return image.srcset;
  };
  expect(offered('/media/a', '44')).toBe('/media/a?w=480 1x');
  expect(offered('/media/a')).toBe('/media/a?w=480 1x, /media/a?w=840 2x, /media/a?w=1080 3x');
  expect(offered('/media/a.jpg?poster=1', '200')).toBe('/media/a.jpg?poster=1&w=480 1x');
  expect(
    [offered('/media/a.MP4'), offered('/media/a.pdf?x'), offered('https://a/media/b'), offered('/media/a', '', 'galeria-img')].join(''),
  ).toBe('');
});

test('what nobody can see is not kept as text', () => {
  expect(cleanText('\u200b\u200c\ufeff  ')).toBe('');
  expect(cleanText('ana\u202egnp.exe\r\nfim \u0000')).toBe('anagnp.exe\nfim');
  expect(cleanText('👨‍👩‍👧 \ud83d')).toBe('👨‍👩‍👧 \ufffd');
});
