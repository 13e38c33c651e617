import sharp from 'sharp';
import { accessories, backdrops, both, clothes, eyes, hairs, jaws, marks, mouths, noses, skins } from './drawing';

/** What somebody looks like. Every word is the name of a part in drawing.ts; the colours after it are its own. */
export interface Face {
  /** 0 is the lightest, 8 the darkest. */
  skin: number;
  hair: [style: keyof typeof hairs, color?: string, second?: string];
  wears: [clothes: keyof typeof clothes, color: string, second: string];
  backdrop: [backdrop: keyof typeof backdrops, color: string, second: string, third?: string];
  jaw?: keyof typeof jaws;
  eyes?: keyof typeof eyes;
  eyeColor?: string;
  brows?: string;
  nose?: keyof typeof noses;
  mouth?: keyof typeof mouths;
  lips?: string;
  /** Beard, freckles, glasses, earrings, hats, each with its colour. */
  with?: Partial<Record<keyof typeof marks | keyof typeof accessories, string>>;
}

/** The drawing as SVG, 120 by 160. */
export function drawFace(face: Face): string {
  const [skin, shadow, line, lips] = skins[face.skin] ?? skins[4];
  const [style, color = '#23190f', second = '#c98b5a'] = face.hair;
  const [behind, front] = hairs[style](color, second);
  const [garment, fabric, trim] = face.wears;
  const [backdrop, ground, motif, detail = motif] = face.backdrop;
  const jaw = jaws[face.jaw ?? 'oval'];
  const cheek = `M60 38c12 0 20 9 20 24${jaw}`;
  const extras = (kind: typeof marks | typeof accessories) =>
    Object.entries(kind).map(([name, draw]) => {
      const paint = face.with?.[name as keyof Face['with']];
      return paint ? draw(paint, jaw) : '';
    });

  return [
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 120 160">',
    backdrops[backdrop](ground, motif, detail),
    behind,
    `<path d="M51 80h18v32H51z" fill="${skin}"/><path d="M51 80h18v17c-5 5-13 5-18 0z" fill="${shadow}"/>`,
    clothes[garment](fabric, trim, skin),
    `<g fill="${shadow}"><ellipse cx="39.6" cy="69" rx="3.2" ry="5"/><ellipse cx="80.4" cy="69" rx="3.2" ry="5"/></g>`,
    both(`<path d="${cheek}L59 90V40z" fill="${skin}"/>`),
    `<path d="${cheek}c8-6 11-16 11-28S67 44 60 38z" fill="${shadow}" opacity=".28"/>`,
    ...extras(marks),
    `<g fill="none" stroke-linecap="round"><path d="M47.5 58.8c2-1.6 5-1.8 7-.8M65.5 58c2-1 5-.8 7 .8" stroke="${face.brows ?? line}" stroke-width="1.7"/>`,
    `<path d="${noses[face.nose ?? 'small']}" stroke="${line}" stroke-width="1.3"/></g>`,
    eyes[face.eyes ?? 'open'](face.eyeColor ?? '#20130f'),
    mouths[face.mouth ?? 'smile'](face.lips ?? lips),
    `<g stroke="${color}" stroke-width=".9">${front}</g>`, // the thin line closes the seam with the hair behind the head
    ...extras(accessories),
    '</svg>',
  ].join('');
}

const draw = (svg: string) => sharp(Buffer.from(svg)).png().toBuffer();

/** The upright picture of a person, 900 by 1200, as for a story. */
export const portrait = ({ face }: { face: Face }) => draw(drawFace(face).replace('<svg', '<svg width="900" height="1200"'));

/** The square picture of an account, cut around the face. */
export const photo = ({ face }: { face: Face }) =>
  draw(drawFace(face).replace('viewBox="0 0 120 160"', 'width="400" height="400" viewBox="24 24 72 72"'));
