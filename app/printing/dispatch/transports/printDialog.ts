import { printHtml } from '../../../documents/printHtml'
import type { PrintResult } from '../printResult'

/** A receipt through the print dialog of the shell or of the browser. */
export async function printPage(html: string, shellOptions: Record<string, unknown>): Promise<PrintResult> {
  try {
    await printHtml(html, { name: 'Receipt', shellOptions })
    return { success: true, message: 'Print dialog opened' }
  } catch (error) {
    return {
      success: false,
      message: error instanceof Error ? error.message : 'Could not open the print dialog.',
    }
  }
}
