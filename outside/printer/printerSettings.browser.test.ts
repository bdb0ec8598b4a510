import { expect, test } from 'vitest'
import { readPrinterSettings } from '../../app/printing/labels/commands/readPrinterSettings'
import { installUsbPrinter } from './usbPrinter'

const printer = { transport: 'usb', usbId: 'USB-04B8-0202', name: 'Labels', key: '1' } as const

// In the first case 600 dots at 300 dpi are 2 inches, or 50.8 mm, a value of "?" is dropped, and
// the later DARKNESS replaces the earlier one whatever its case. In the second, echoed questions
// count as no answer, and 8 dots per mm become 203 dpi. The last column is true where the printer
// fell silent after it had begun to answer.
test.each<[string, Record<string, string>, string[] | RegExp, boolean?]>([
  [
    'the whole query',
    {
      '~HI': '\x02LP-300,V1.2\x03\r\n',
      '{}': '{}{oops}{"print.tone":"15","head.resolution.in_dpi":"300","zpl.print_width":600,"media.type":"?","odd":1}',
      '^HH': 'Darkness........ 10\r\nLabel Top: +000\r\nnoise\r\nDARKNESS.. 15\r\nSensor... ?',
    },
    [
      'Identity=LP-300,V1.2',
      'Resolution=300 dpi',
      'Darkness=15',
      'Page width (ZPL)=50.8 mm · 600 dots',
      'odd=1',
      'DARKNESS=15',
      'Label Top=+000',
    ],
    false,
  ],
  [
    'single questions only',
    {
      '~HI': '~HI',
      '{}': '{}',
      '^HH': ' ',
      'zpl.label_top': '"8"',
      in_dpi: '"8 dpmm"',
      'print.tone': '! U1 getvar',
      getvar: '"?"',
    },
    ['Resolution=203 dpi', 'Top margin=1 mm · 8 dots'],
    false,
  ],
  ['the first question, and falls silent', { '~HI': 'LP-300' }, ['Identity=LP-300'], true],
  ['nothing', {}, /^No USB reply from the printer/],
])('a printer that answers %s', async (_, replies, expected, partial) => {
  installUsbPrinter()
  window.usbPrinter.replies = replies
  const result = await readPrinterSettings(printer)
  // A failure has no fields, so its message is compared instead.
  const said = result.success
    ? [result.fields.map(one => `${one.label}=${one.value}`), result.partial]
    : result.message
  expect(said).toEqual(expected instanceof RegExp ? expect.stringMatching(expected) : [expected, partial])
})
