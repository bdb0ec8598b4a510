/*
 * Talks to the server about label templates: it lists them, prepares a design for upload and sends
 * it. Every call goes through `barcodeTemplateRequest`, which turns a missing network, a missing
 * session or a failed answer into a `Refusal`. A design should pass `toUploadTemplate` before
 * `sendTemplate`, which sends the body as it gets it. An answer counts as a save only if the page
 * layout came back unchanged.
 */
import { applyTemplateLayoutDefaults, PAGE_LAYOUT_FIELDS } from '../../../common/labels/layoutDefaults'
import type {
  BarcodeTemplateElement,
  BarcodeTemplateV2,
  SavedTemplate,
} from '../../../common/labels/template'
import { soundTemplate } from '../../../common/labels/templateFields'
import { Refusal } from '../../../common/refusal'
import { callServer, readSessionToken, type ServerCall } from '../../foundation/api'

const LONGEST_READ_MS = 8000
const LONGEST_WRITE_MS = 20_000
/** Megabytes, over a slow line. */
const LONGEST_WRITE_WITH_PICTURES_MS = 120_000

/**
 * False does not promise that the server can be reached, only that the browser does not report
 * being offline.
 */
export const isOffline = () => navigator.onLine === false

/**
 * Encoded, so that an id stays one part of the path: 'a/b' gives '/a%2Fb'.
 */
export const pathOf = (id: string) => `/${encodeURIComponent(id)}`

/** Throws the sentence that staff read. */
export async function barcodeTemplateRequest<T>(path: string, call: ServerCall = {}): Promise<T | null> {
  if (isOffline()) throw new Refusal('Offline')
  const token = await readSessionToken()
  if (!token) throw new Refusal('Not authenticated')
  // The order of the fields matters: a timeout in `call` replaces the default, while `token` and
  // `fallback` cannot be replaced by it.
  const answer = await callServer<T | null>(`/api/v1/barcode/templates-v2${path}`, {
    timeoutInMs: call.method ? LONGEST_WRITE_MS : LONGEST_READ_MS,
    ...call,
    token,
    fallback: '',
  })
  if (!answer.ok) throw new Refusal(answer.message || `Request failed (${answer.status})`)
  return answer.data
}

export async function fetchTemplates(): Promise<SavedTemplate[]> {
  const listed = await barcodeTemplateRequest<SavedTemplate[]>('')
  return Array.isArray(listed) ? listed.map(soundTemplate) : []
}

/** A picture that lies on the server need not travel inside the template. */
function stripInlineImageData(element: BarcodeTemplateElement): BarcodeTemplateElement {
  // The copy keeps the caller's element whole: the picture is dropped from what is sent, not from
  // the design on the device. Nested elements are copied in the same way.
  const copy = { ...element }
  if (copy.image_url && copy.image_data) delete copy.image_data
  if (copy.elements) copy.elements = copy.elements.map(stripInlineImageData)
  return copy
}

export function toUploadTemplate<T extends BarcodeTemplateV2>(template: T): T {
  const upload = applyTemplateLayoutDefaults({
    ...template,
    template_name: template.template_name?.trim() || 'Untitled',
    elements: Array.isArray(template.elements) ? template.elements.map(stripInlineImageData) : [],
  })
  delete upload._local_pending
  return upload
}

/** Gives the template as the server stored it. */
export async function sendTemplate(template: SavedTemplate, isNew: boolean): Promise<SavedTemplate> {
  // Looks for the quoted key in the JSON text, which also finds pictures in nested elements.
  const hasPictures = JSON.stringify(template.elements).includes('"image_data"')
  const stored = await barcodeTemplateRequest<SavedTemplate>(isNew ? '' : pathOf(template.id), {
    method: isNew ? 'POST' : 'PUT',
    body: template,
    timeoutInMs: hasPictures ? LONGEST_WRITE_WITH_PICTURES_MS : LONGEST_WRITE_MS,
  })
  // Compared as JSON, since lists in the answer are other objects than those sent. A field that
  // was not sent cannot be lost.
  const isLost = (field: (typeof PAGE_LAYOUT_FIELDS)[number]) =>
    template[field] !== undefined && JSON.stringify(stored?.[field]) !== JSON.stringify(template[field])
  if (!stored || PAGE_LAYOUT_FIELDS.some(isLost)) {
    throw new Refusal(
      'The test backend did not retain the page layout. Saved on this device; update the dedicated test backend and save again.',
    )
  }
  return applyTemplateLayoutDefaults(stored, template)
}
