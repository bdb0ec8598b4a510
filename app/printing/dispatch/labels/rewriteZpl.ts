/** Inches a second, and heat from 0 to 30; null leaves it to the label. */
export interface SpeedAndDarkness {
  speed: number | null
  darkness: number | null
}

export const twoDigits = (darkness: number) => String(darkness).padStart(2, '0')

/** Speeds with a fraction or as a letter stay. */
export const capSpeed = (zpl: string, highest: number) =>
  zpl.replace(/\^PR(\d{1,2})(?=[\s,^~]|$)/g, (command, speed) =>
    Number(speed) > highest ? `^PR${highest}` : command,
  )

/** Changes what the labels say themselves. */
export function replaceSettings(zpl: string, { speed, darkness }: SpeedAndDarkness): string {
  const paced = speed === null ? zpl : zpl.replace(/\^PR(\d{1,2}(\.\d+)?|[A-E])(?=[\s,^~]|$)/g, `^PR${speed}`)
  if (darkness === null) return paced
  return paced
    .replace(/~SD\d{1,2}(\.\d+)?(?=[\s^~]|$)/g, `~SD${twoDigits(darkness)}`)
    .replace(/\^MD[+-]?\d{1,2}(\.\d+)?(?=[\s^~]|$)/g, '')
}

/** Adds what a label does not say: a Windows driver would otherwise decide. */
export const insertSettings = (zpl: string, { speed, darkness }: SpeedAndDarkness) =>
  zpl.replace(/\^XA(.*?\^XZ)/gs, (label, rest: string) => {
    const commands = [
      speed !== null && !/\^PR\d/.test(rest) && `^PR${speed}`,
      darkness !== null && '^MD0',
      darkness !== null && !/~SD\d/.test(rest) && `~SD${twoDigits(darkness)}`,
    ].filter(Boolean)
    return commands.length > 0 ? `^XA\n${commands.join('\n')}\n${rest}` : label
  })

/** A run of equal pictures travels once, with its quantity. */
export function foldRepeatedImageLabels(zpl: string): string {
  const labels = zpl.includes('^GFA') ? (zpl.match(/\^XA.*?\^XZ\r?\n?/gs) ?? []) : []
  if (labels.length < 2 || labels.join('') !== zpl) return zpl
  const runs: { label: string; count: number }[] = []
  for (const label of labels) {
    const run = runs.at(-1)
    if (run?.label === label && label.includes('^GFA') && !label.includes('^PQ')) run.count += 1
    else runs.push({ label, count: 1 })
  }
  return runs
    .map(({ label, count }) => (count > 1 ? label.replace('^XZ', `^PQ${count},0\n^XZ`) : label))
    .join('')
}
