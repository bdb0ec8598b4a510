import { withScripts } from '../../../../documents/scriptFonts'
import { mapInSlices } from '../../../../storage/database/pacing'

/** A4 pages, for the printer, a PDF or the screen. */
export interface PrintJob {
  title: string
  orientation: 'landscape' | 'portrait'
  /** Shared by all sheets. */
  css: string
  /** Each draws its markup when asked: a job may have hundreds. */
  sheets: readonly (() => string)[]
}

export const sizeInPixels = ({ orientation }: PrintJob) =>
  orientation === 'landscape' ? { width: 1123, height: 794 } : { width: 794, height: 1123 }

export const documentOf = ({ title, orientation, css }: PrintJob, body: string) =>
  `<!doctype html><html lang="en"><head><meta charset="utf-8"><title>${title}</title>` +
  `<style>@page{size:A4 ${orientation};margin:0}body{margin:0;background:#fff}${css}</style></head><body>${body}</body></html>`

export const pageDocument = async (job: PrintJob) =>
  withScripts(documentOf(job, (await mapInSlices(job.sheets, sheet => sheet(), { size: 1 })).join('')))
