const digits = (number: number, length = 2) => String(number).padStart(length, '0')

/** "BATCH-V2-20250115T102030123-000517": what the batches of one print have in common. */
export function createV2BatchBase(now = new Date()): string {
  const time = now.toISOString().replace(/[-:.Z]/g, '')
  return `BATCH-V2-${time}-${digits(Math.floor(Math.random() * 1e6), 6)}`
}

export const formatV2BatchNumber = (base: string, index: number) => `${base}-${digits(index)}`

/** By the clock of the device, to the second. */
function numberByClock(word: string, at: Date): string {
  const day = [at.getFullYear(), at.getMonth() + 1, at.getDate()]
  const time = [at.getHours(), at.getMinutes(), at.getSeconds()]
  return [word, ...[day, time].map(parts => parts.map(part => digits(part)).join(''))].join('-')
}

export const cancelledBatchNumber = (at: Date) => numberByClock('CANCELLED', at)

/** Of a print with a first-generation template. */
export const printedBatchNumber = (at: Date) => numberByClock('BATCH', at)

const IN_UTC = /^(?:BATCH-V2|MARKED)-(\d{4})(\d\d)(\d\d)T(\d\d)(\d\d)(\d\d)(\d{3})?(?:-\d+){0,2}$/
const BY_DEVICE_CLOCK = /^(?:CANCELLED|BATCH)-(\d{4})(\d\d)(\d\d)-(\d\d)(\d\d)(\d\d)$/

/** The time that a batch number carries; without a zone where it was read off the device's clock. */
export function batchTimeFromNumber(batch: string): string | null {
  const inUtc = IN_UTC.exec(batch)
  const [, year, month, day, hour, minute, second, ms] = inUtc ?? BY_DEVICE_CLOCK.exec(batch) ?? []
  const time = `${year}-${month}-${day}T${hour}:${minute}:${second}`
  if (!new Date(`${time}Z`).toJSON()?.startsWith(time)) return null
  return inUtc ? `${time}${ms ? `.${ms}` : ''}Z` : time
}
