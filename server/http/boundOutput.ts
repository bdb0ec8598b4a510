import { format } from 'node:util'

const LONGEST = 2000
const LETTERS_A_MINUTE = 100_000

/** Anybody can cause faults without an end, and nothing cuts the server's output while it runs. */
export function boundOutput(output: Pick<Console, 'error' | 'warn'> = console): void {
  let written = 0
  setInterval(() => {
    written = 0
  }, 60_000).unref()
  for (const name of ['error', 'warn'] as const) {
    const write = output[name].bind(output)
    output[name] = (...said) => {
      const text = format(...said).slice(0, LONGEST)
      if (written > LETTERS_A_MINUTE) return
      written += text.length
      write(text)
    }
  }
}
