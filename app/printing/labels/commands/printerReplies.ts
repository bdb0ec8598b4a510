/** The settings that a printer is asked for, by its own names for them. */
export const PRINTER_SETTING_LABELS = new Map([
  ['device.friendly_name', 'Printer name'],
  ['printer.model', 'Model'],
  ['appl.name', 'Firmware'],
  ['head.resolution.in_dpi', 'Resolution'],
  ['print.tone', 'Darkness'],
  ['media.speed', 'Speed'],
  ['ezpl.print_width', 'Page width'],
  ['zpl.print_width', 'Page width (ZPL)'],
  ['ezpl.print_length', 'Page height'],
  ['zpl.label_length', 'Page height (ZPL)'],
  ['zpl.left_position', 'Left margin'],
  ['zpl.label_top', 'Top margin'],
  ['media.type', 'Media'],
  ['media.sense_mode', 'Sensor'],
  ['device.languages', 'Language'],
])

const RESOLUTION = 'head.resolution.in_dpi'
/**
 * Covers names that begin with "zpl." or "ezpl.", whose values are turned from dots into
 * millimetres.
 */
const isInDots = (name: string) => /^e?zpl\./.test(name)

export interface PrinterSettingField {
  label: string
  value: string
}

// biome-ignore lint/suspicious/noControlCharactersInRegex: printers frame their replies with them
export const cleanPrinterReply = (text = '') => text.replace(/[\x00\x02\x03\r]/g, '').trim()

/**
 * A lone question mark counts as no answer, just like an empty text.
 */
const isValue = (text: string) => text !== '' && text !== '?'

/** A reply may hold several objects, some of them cut off or garbled. */
export function collectJsonSettings(reply: string): Map<string, string> {
  const settings = new Map<string, string>()
  let [depth, start] = [0, 0]
  // Counting braces finds each outermost object: `{}{"a":"1"}` yields two slices, of which the
  // second gives a setting. A closing brace with none open is skipped, so the depth never falls
  // below zero.
  for (const { 0: brace, index } of reply.matchAll(/[{}]/g)) {
    if (brace === '{') {
      if (depth++ === 0) start = index
    } else if (depth > 0 && --depth === 0) {
      for (const [name, value] of entriesOf(reply.slice(start, index + 1))) {
        // Nested values are kept as JSON text. Null becomes an empty text and is dropped, so an
        // echo of a query full of nulls adds no settings. When a name comes twice, the later value
        // wins.
        const text = cleanPrinterReply(
          typeof value === 'object' && value ? JSON.stringify(value) : String(value ?? ''),
        )
        if (isValue(text)) settings.set(name, text)
      }
    }
  }
  return settings
}

/**
 * A slice that does not parse counts as empty, so the other objects in the reply are still used.
 */
function entriesOf(json: string): [string, unknown][] {
  try {
    return Object.entries(JSON.parse(cleanPrinterReply(json)))
  } catch {
    return []
  }
}

/** Null where the printer does not know the setting, or only repeats the question. */
export function readGetvarReply(reply: string | undefined): string | null {
  // Values may come in quotes, and one is taken off at either end: "203" in quotes becomes 203.
  const value = cleanPrinterReply(reply).replace(/^"|"$/g, '')
  return isValue(value) && !/getvar|^!/.test(value) ? value : null
}

/**
 * The first form is a label with dot leaders, as in "SPEED......4"; the second needs white space
 * after its colon, as in "Speed: 4". Labels start with a letter and are 3 to 49 characters long.
 */
const LINE_FORMS = [/^([a-z][\w /-]{2,48})\.{2,}\s*([^.].*|\.\d.*)$/i, /^([a-z][\w /-]{2,48})\s*:\s+(.+)$/i]

function collectConfigurationLines(reply: string): PrinterSettingField[] {
  const fields = new Map<string, PrinterSettingField>()
  for (const line of reply.split('\n').map(one => cleanPrinterReply(one))) {
    // A line that fits neither form leaves label and value empty and is skipped. Keys are
    // lower-cased, so a repeated label gives one field with the value read last.
    const found = LINE_FORMS.map(form => form.exec(line)).find(Boolean) ?? []
    const [, label = '', value = ''] = found.map(part => part.trim())
    if (isValue(value)) fields.set(label.toLowerCase(), { label, value })
  }
  return [...fields.values()]
}

/**
 * The first run of two to four digits counts. No digits give NaN, which fails both comparisons, so
 * that case and figures outside 100 to 600 end as 203.
 */
function parsePrinterDpi(text = ''): number {
  const dpi = Number(/\d{2,4}/.exec(text)?.[0])
  return dpi >= 100 && dpi <= 600 ? dpi : 203
}

function formatPrinterDots(text: string, dpi: number): string {
  // An inch is 254 tenths of a millimetre, so 812 dots at 203 dpi round to 1016 tenths and show as
  // "101.6 mm · 812 dots". Text without a number is returned unchanged.
  const dots = Number.parseFloat(text.replace(/[^\d.-]/g, ''))
  return Number.isNaN(dots) ? text : `${Math.round((dots * 254) / dpi) / 10} mm · ${dots} dots`
}

export function buildPrinterSettingFields(
  identity: string,
  settings: ReadonlyMap<string, string>,
  configuration: string,
): PrinterSettingField[] {
  // Worked out before the fields, because the sizes in dots are converted with it. The resolution
  // field shows this same figure.
  const dpi = parsePrinterDpi(settings.get(RESOLUTION))
  const known = [...PRINTER_SETTING_LABELS].flatMap(([name, label]) => {
    const value = settings.get(name)
    if (!value) return []
    if (name === RESOLUTION) return { label, value: `${dpi} dpi` }
    return { label, value: isInDots(name) ? formatPrinterDots(value, dpi) : value }
  })
  const others = [...settings].filter(([name]) => !PRINTER_SETTING_LABELS.has(name))
  // Known settings follow the order of the label map, and others come after them under their own
  // names. An identity that is empty, or starts with ~ or { like an echoed command or JSON, is
  // left out.
  return [
    ...(/^[^~{]/.test(identity) ? [{ label: 'Identity', value: identity }] : []),
    ...known,
    ...others.map(([label, value]) => ({ label, value })),
    ...collectConfigurationLines(configuration),
  ]
}
