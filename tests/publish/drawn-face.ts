import sharp from 'sharp';

const HAIR = '#2a1c16';

const eye = (side: number) => `
  <g transform="translate(${35 * side} -2) scale(${side} 1)">
    <ellipse rx="34" ry="22" fill="url(#shade)"/>
    <path d="M26-18q-24-14-48-3" fill="none" stroke="${HAIR}" stroke-width="6"/>
    <ellipse cy="2" rx="17" ry="9" fill="#efe6de"/>
    <circle cy="2" r="9" fill="#1c120e"/>
  </g>`;

/** Somebody in a blue shirt before a camera, shaded as a face detector wants it. */
const drawFace = (x: number, width: number) => `
  <svg xmlns="http://www.w3.org/2000/svg" width="${width}" viewBox="0 0 720 1280">
    <radialGradient id="skin" cy=".45" r=".62">
      <stop stop-color="#f0c8a8"/><stop offset=".7" stop-color="#d9a684"/><stop offset="1" stop-color="#8a5a40"/>
    </radialGradient>
    <radialGradient id="shade">
      <stop stop-color="#4a2a1c" stop-opacity=".9"/><stop offset="1" stop-color="#4a2a1c" stop-opacity="0"/>
    </radialGradient>
    <path d="M0 0h720v1280H0z" fill="#8d9a90"/>
    <g transform="translate(${x} 560) scale(1.2)">
      <path d="M-190 330q10-110 130-130h120q120 20 130 130z" fill="#0050c0"/>
      <path d="M-52 80h104v125q-52 40-104 0z" fill="#9c6a4c"/>
      <ellipse cy="-20" rx="102" ry="145" fill="${HAIR}"/>
      <ellipse rx="86" ry="145" fill="url(#skin)"/>
      <path d="M-92-20C-110-130-50-160 0-160S110-130 92-20C90-80 50-92 0-92S-90-80-92-20z" fill="${HAIR}"/>
      ${eye(-1)}${eye(1)}
      <ellipse cy="36" rx="26" ry="12" fill="url(#shade)" opacity=".6"/>
      <path d="M-35 61q17-10 35-5 17-5 35 5-14 16-35 16t-35-16z" fill="#a4524c"/>
    </g>
  </svg>`;

/**
 * A film for the browser's fake camera, upright and 30 pictures a second. The face rests at a third of the width, goes
 * to two thirds, rests there and comes back; its eyes are at 7/16 of the height.
 */
export async function filmFace(width: number) {
  const draw = (x: number) =>
    sharp(Buffer.from(drawFace(x, width)))
      .blur(width / 360)
      .jpeg()
      .toBuffer();
  const frames = await Promise.all(Array.from({ length: 16 }, (_, i) => draw(240 + 16 * i)));
  const rest = (i: number) => Array<Buffer>(45).fill(frames.at(i) as Buffer);
  return Buffer.concat([...rest(0), ...frames, ...rest(-1), ...frames.toReversed()]);
}
