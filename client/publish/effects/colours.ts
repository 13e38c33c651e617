export interface FilterContext {
  gl: WebGLRenderingContext;
  intensity: WebGLUniformLocation | null;
  filter: WebGLUniformLocation | null;
}

const VERTEX = `
attribute vec2 position, place;
varying vec2 at;
void main() { at = place; gl_Position = vec4(position, 0.0, 1.0); }`;

/** One program holds all filters: choosing another one only sets a number. */
const PIXEL = `
precision mediump float;
varying vec2 at;
uniform sampler2D picture;
uniform float a;
uniform int n;

float lum(vec3 c) { return dot(c, vec3(0.299, 0.587, 0.114)); }

float channel(float p, float q, float t) {
  if (t < 0.0) t += 1.0;
  if (t > 1.0) t -= 1.0;
  if (t < 1.0 / 6.0) return p + (q - p) * 6.0 * t;
  if (t < 0.5) return q;
  if (t < 2.0 / 3.0) return p + (q - p) * (2.0 / 3.0 - t) * 6.0;
  return p;
}

vec3 adjust(vec3 c, float saturation, float lightness, float contrast) {
  float high = max(c.r, max(c.g, c.b)), low = min(c.r, min(c.g, c.b)), d = high - low;
  float h = 0.0, s = 0.0, l = (high + low) / 2.0;
  if (d > 0.001) {
    s = l < 0.5 ? d / (high + low) : d / (2.0 - high - low);
    if (high == c.r) h = (c.g - c.b) / d + (c.g < c.b ? 6.0 : 0.0);
    else if (high == c.g) h = (c.b - c.r) / d + 2.0;
    else h = (c.r - c.g) / d + 4.0;
    h /= 6.0;
  }
  s = clamp(s * saturation, 0.0, 1.0);
  l = clamp(l * lightness, 0.0, 1.0);
  vec3 x = vec3(l);
  if (s >= 0.001) {
    float q = l < 0.5 ? l * (1.0 + s) : l + s - l * s, p = 2.0 * l - q;
    x = vec3(channel(p, q, h + 1.0 / 3.0), channel(p, q, h), channel(p, q, h - 1.0 / 3.0));
  }
  return clamp((x - 0.5) * contrast + 0.5, 0.0, 1.0);
}

vec3 colour(vec3 c) {
  vec3 x = c;
  if (n == 1) {
    x = adjust(c * vec3(0.78, 1.08, 1.22), 1.1, 0.95, 1.18);
    x.r = mix(x.r, x.r * 0.6, 0.3 * a);
  } else if (n == 2) {
    x = mix(adjust(c, 0.75, 0.92, 0.95), vec3(0.78, 0.65, 0.42), 0.18 * a);
    x.b *= 0.72;
  } else if (n == 3) x = mix(adjust(c, 1.4, 1.1, 1.2), vec3(1.0, 0.44, 0.75), lum(c) * 0.15 * a);
  else if (n == 4) x = clamp(adjust(c, 1.1, 1.08, 1.05) + vec3(0.08, 0.03, -0.07) * a, 0.0, 1.0);
  else if (n == 5) x = clamp(adjust(c, 0.95, 1.02, 1.08) + vec3(-0.05, 0.0, 0.1) * a, 0.0, 1.0);
  else if (n == 6) x = adjust(c, 1.6, 1.08, 1.25);
  else if (n == 7) x = mix(adjust(c, 0.85, 1.05, 0.9), vec3(1.0), 0.1 * a);
  else if (n == 8) x = adjust(vec3(lum(c)), 1.0, 1.0, 1.1);
  else if (n == 9) x = adjust(c, 1.15, 1.02, 1.3);
  else if (n == 10) x = min(mix(adjust(c, 1.05, 1.08, 1.05), vec3(0.98, 0.78, 0.42), 0.12 * a) + vec3(0.06, 0.0, 0.0) * a, 1.0);
  else if (n == 11) x = min(mix(adjust(c, 1.3, 0.85, 1.4), vec3(0.42, 0.0, 0.85), 0.12 * a) + vec3(0.0, 0.0, 0.15) * a, 1.0);
  else if (n == 12) x = clamp(adjust(c, 1.1, 1.05, 1.1) + vec3(0.12, 0.04, -0.1) * a, 0.0, 1.0);
  else if (n == 13) x = mix(adjust(c, 0.9, 0.9, 1.1), vec3(0.1, 0.65, 0.5), 0.1 * a);
  else if (n == 14) x = adjust(vec3(lum(c)), 1.0, 0.85, 1.4);
  else if (n == 15) x = adjust(c * vec3(0.8, 1.05, 1.18), 1.08, 0.97, 1.15);
  return x;
}

void main() {
  vec4 c = texture2D(picture, at);
  gl_FragColor = vec4(mix(c.rgb, colour(c.rgb), a), c.a);
}`;

// Two triangles that cover the surface: x, y on it and the place in the picture, whose first row is at the top.
const QUAD = [-1, -1, 0, 1, 1, -1, 1, 1, -1, 1, 0, 0, 1, -1, 1, 1, -1, 1, 0, 0, 1, 1, 1, 0];

/** Prepares a surface for the colour filters, or gives none where the graphics card cannot be had. */
export function criarContextoGL(canvas: HTMLCanvasElement): FilterContext | null {
  const gl = canvas.getContext('webgl', { alpha: false, antialias: false, premultipliedAlpha: false });
  if (!gl) return null;
  const program = gl.createProgram();
  const compiled = [[gl.VERTEX_SHADER, VERTEX] as const, [gl.FRAGMENT_SHADER, PIXEL] as const].map(([kind, source]) => {
    const shader = gl.createShader(kind) as WebGLShader;
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    gl.attachShader(program, shader);
    const done = gl.getShaderParameter(shader, gl.COMPILE_STATUS);
    if (!done) console.warn('[VLE GL] Shader error:', gl.getShaderInfoLog(shader));
    return done;
  });
  if (compiled.includes(false)) return null;
  gl.linkProgram(program);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS)) {
    console.warn('[VLE GL] Program link error:', gl.getProgramInfoLog(program));
    return null;
  }
  gl.useProgram(program);

  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array(QUAD), gl.STATIC_DRAW);
  for (const [name, offset] of Object.entries({ position: 0, place: 8 })) {
    const attribute = gl.getAttribLocation(program, name);
    gl.enableVertexAttribArray(attribute);
    gl.vertexAttribPointer(attribute, 2, gl.FLOAT, false, 16, offset);
  }

  // The one texture there is: it stays bound to the first unit, which `picture` reads.
  gl.bindTexture(gl.TEXTURE_2D, gl.createTexture());
  for (const side of [gl.TEXTURE_WRAP_S, gl.TEXTURE_WRAP_T]) gl.texParameteri(gl.TEXTURE_2D, side, gl.CLAMP_TO_EDGE);
  for (const size of [gl.TEXTURE_MIN_FILTER, gl.TEXTURE_MAG_FILTER]) gl.texParameteri(gl.TEXTURE_2D, size, gl.LINEAR);
  return { gl, intensity: gl.getUniformLocation(program, 'a'), filter: gl.getUniformLocation(program, 'n') };
}

/** Draws the video's picture through a filter onto the prepared surface. */
export function glRender({ gl, intensity, filter }: FilterContext, video: HTMLVideoElement, filterIdx: number, strength: number) {
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGB, gl.RGB, gl.UNSIGNED_BYTE, video);
  gl.uniform1f(intensity, strength);
  gl.uniform1i(filter, filterIdx);
  gl.drawArrays(gl.TRIANGLES, 0, 6);
}

/** What stands in for some filters without a graphics card: a colour over the whole picture. */
const TINTS: Record<string, string> = {
  cinema_teal: 'rgb(0 100 120 / 0.35)',
  vintage: 'rgb(180 130 60 / 0.3)',
  retro: 'rgb(255 80 180 / 0.25)',
  quente: 'rgb(255 120 20 / 0.3)',
  frio: 'rgb(0 120 220 / 0.3)',
  vibrante: 'rgb(220 0 220 / 0.2)',
  cyber_neon: 'rgb(100 0 220 / 0.3)',
  noir: 'rgb(0 0 0 / 0.5)',
};

/** Colours what is drawn already. Filters without a simple substitute leave it as it is. */
export function corFallback2D(pen: CanvasRenderingContext2D, id: string, strength: number) {
  const { width, height } = pen.canvas;
  if (id === 'preto_branco') {
    const picture = pen.getImageData(0, 0, width, height);
    const { data } = picture;
    for (let i = 0; i < data.length; i += 4) {
      const grey = 0.299 * (data[i] as number) + 0.587 * (data[i + 1] as number) + 0.114 * (data[i + 2] as number);
      data[i] = data[i + 1] = data[i + 2] = grey;
    }
    pen.putImageData(picture, 0, 0);
  }
  if (!TINTS[id]) return;
  pen.globalAlpha = strength * 0.5;
  pen.fillStyle = TINTS[id];
  pen.fillRect(0, 0, width, height);
  pen.globalAlpha = 1;
}
