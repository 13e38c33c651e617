/** An emoji that rises through the picture. */
export interface Particle {
  x: number;
  y: number;
  /** Pixels for each drawn frame. */
  vx: number;
  vy: number;
  /** From 1 down to 0: how visible it is. */
  life: number;
  size: number;
  emoji: string;
}

/** Where they start, as a part of the picture's height: below that, a phone's screen has the camera's controls. */
const START = 0.6;
const HEARTS = ['💘', '💖', '💗', '💓'];
const SPARKLES = ['✨', '⭐', '🌟', '💫'];

/** The particles of one emission. */
export const newParticles = (id: string, width: number, height: number): Particle[] => {
  const hearts = id === 'coracoes';
  const emojis = hearts ? HEARTS : SPARKLES;
  return Array.from({ length: hearts ? 2 : 3 }, () => ({
    x: Math.random() * width,
    y: START * height + 20,
    vx: (Math.random() - 0.5) * 1.8,
    vy: -(Math.random() * 2.2 + 1.4),
    life: 1,
    size: Math.random() * 18 + 10,
    emoji: emojis[Math.floor(Math.random() * emojis.length)] as string,
  }));
};

/** Moves each one a step and draws it. */
export function drawParticles(context: CanvasRenderingContext2D, particles: Particle[], intensity: number) {
  context.textAlign = 'center';
  for (const particle of particles) {
    particle.x += particle.vx;
    particle.y += particle.vy;
    particle.life -= 0.014;
    context.globalAlpha = particle.life * intensity;
    context.font = `${Math.round(particle.size)}px serif`;
    context.fillText(particle.emoji, particle.x, particle.y);
  }
  context.globalAlpha = 1;
}
