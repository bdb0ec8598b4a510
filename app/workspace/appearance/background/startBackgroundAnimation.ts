/*
 * Turns the chosen background into a running canvas animation and hands back the function that
 * ends it. The choice picks a factory, the factory builds a drawing, and `runDrawing` calls that
 * drawing frame by frame.
 */
import type { Background } from '../choices'
import { createFlow } from './flow'
import { createNetwork } from './network'
import { createOrbs } from './orbs'
import { createParticles } from './particles'
import { runDrawing } from './stage'
import { watchWords } from './words'

/** Lines strike words through; the soft light of the orbs does not. */
function clearOfWords(create: typeof createOrbs): typeof createOrbs {
  return (canvas, accents, speed) => {
    const drawing = create(canvas, accents, speed)
    const words = watchWords(canvas)
    // The spread keeps the inner `layOut`, `thinOut` and `stop`; `draw` alone is replaced.
    return {
      ...drawing,
      draw(stage, now, elapsedMs) {
        drawing.draw(stage, now, elapsedMs)
        // Looking comes first, so that wiping uses the newest boxes. It measures at most every 200
        // ms, while wiping is needed after each frame.
        words.look(now)
        words.wipe(stage.context)
      },
    }
  }
}

const DRAWINGS: Partial<Record<Background, typeof createOrbs>> = {
  particles: createParticles,
  flow: clearOfWords(createFlow),
  network: clearOfWords(createNetwork),
}

/** Draws until the returned function is called. */
export function startBackgroundAnimation(
  canvas: HTMLCanvasElement,
  background: Background,
  accents: [primary: string, secondary: string],
  speed: number,
): () => void {
  // Choices without an entry, such as `aurora`, get the orbs.
  const create = DRAWINGS[background] ?? createOrbs
  return runDrawing(canvas, create(canvas, accents, speed))
}
