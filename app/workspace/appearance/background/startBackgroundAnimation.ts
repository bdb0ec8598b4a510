import type { Background } from '../choices'
import { createFlow } from './flow'
import { createNetwork } from './network'
import { createOrbs } from './orbs'
import { createParticles } from './particles'
import { runDrawing } from './stage'

const DRAWINGS: Partial<Record<Background, typeof createOrbs>> = {
  particles: createParticles,
  flow: createFlow,
  network: createNetwork,
}

/** Draws until the returned function is called. */
export function startBackgroundAnimation(
  canvas: HTMLCanvasElement,
  background: Background,
  accents: [primary: string, secondary: string],
  speed: number,
): () => void {
  const create = DRAWINGS[background] ?? createOrbs
  return runDrawing(canvas, create(canvas, accents, speed))
}
