import { newTemplateId } from '../../../common/labels/factories'
import { applyTemplateLayoutDefaults } from '../../../common/labels/layoutDefaults'
import type { BarcodeTemplateV2, SavedTemplate } from '../../../common/labels/template'
import { Refusal } from '../../../common/refusal'
import { nowIsoUtc } from '../../../common/time/time'
import { getCurrentUserContext } from '../../auth/scope'
import { errorMessage } from '../../foundation/errors/errorMessage'
import { readSetting } from '../../foundation/settingsStore'
import { lsColon } from '../../foundation/slot'
import { changeCopy, NOT_KEPT, readCopy, type TemplateCopy } from './templateCopy'
import {
  barcodeTemplateRequest,
  fetchTemplates,
  isOffline,
  pathOf,
  sendTemplate,
  toUploadTemplate,
} from './templateRequests'

// The server keeps a branch's label templates, and the device a copy, so that labels print without a network.

export interface SaveResult {
  template: SavedTemplate
  /** False: it lies on this device only, until it is saved again; `error` says why. */
  serverSaved: boolean
  error: string | null
}

/** Counts what the server was told, so that a list which was asked for before is not believed. */
let changesSent = 0

const warn = (what: string, ...details: unknown[]) => console.warn(`[barcodeTemplatesV2] ${what}`, ...details)

async function getTemplateBranchKey(): Promise<string> {
  const context = await getCurrentUserContext().catch(() => null)
  return String(context?.branch_id ?? 'default')
}

const sortTemplates = (templates: readonly SavedTemplate[]) =>
  [...templates].sort(
    (a, b) =>
      Number(Boolean(b.is_default)) - Number(Boolean(a.is_default)) ||
      (a.template_name ?? '').localeCompare(b.template_name ?? ''),
  )

const find = ({ templates }: TemplateCopy, id: string) => templates.find(template => template.id === id)

function without(copy: TemplateCopy, id: string): TemplateCopy {
  return {
    ...copy,
    templates: copy.templates.filter(template => template.id !== id),
    neverSent: copy.neverSent.filter(one => one !== id),
  }
}

function withTemplate(copy: TemplateCopy, template: SavedTemplate, madeFrom?: string): TemplateCopy {
  const { id, is_default, _local_pending } = template
  const isNeverSent = _local_pending && !madeFrom && (copy.neverSent.includes(id) || !find(copy, id))
  const { templates, neverSent } = without(copy, id)
  return {
    madeFrom: { ...copy.madeFrom, [id]: madeFrom },
    templates: [...templates.map(other => (is_default ? { ...other, is_default: false } : other)), template],
    neverSent: isNeverSent ? [...neverSent, id] : neverSent,
  }
}

/**
 * The default first, then by name. Never fails: without the server it is the device's copy. With `preferCache` the
 * copy answers at once, and `onRefresh` gets the server's list later.
 */
export async function getTemplatesV2(
  options: { preferCache?: boolean; onRefresh?: (templates: SavedTemplate[]) => void } = {},
): Promise<SavedTemplate[]> {
  const branch = await getTemplateBranchKey()
  const isSameBranch = async () => (await getTemplateBranchKey()) === branch
  const kept = async () => sortTemplates((await readCopy(branch)).templates)
  if (isOffline()) return kept()

  const cached = options.preferCache ? await kept() : []
  if (cached.length > 0) {
    const { onRefresh } = options
    if (onRefresh) void getTemplatesV2().then(async fresh => (await isSameBranch()) && onRefresh(fresh))
    return cached
  }
  try {
    await migrateLocalTemplatesV2(branch)
    const sentBefore = changesSent
    const listed = await fetchTemplates()
    if (!(await isSameBranch())) return []
    if (changesSent !== sentBefore) return await getTemplatesV2()
    const copy = await changeCopy(branch, stored => withServerList(stored, listed))
    return sortTemplates(copy?.templates ?? withServerList(await readCopy(branch), listed).templates)
  } catch (error) {
    warn('list from server failed, using cache:', errorMessage(error))
    return (await isSameBranch()) ? kept() : []
  }
}

/** A version that has not reached the server stands in place of the server's. */
function withServerList(copy: TemplateCopy, listed: readonly SavedTemplate[]): TemplateCopy {
  const pending = copy.templates.filter(template => template._local_pending)
  const confirmed = listed
    .filter(({ id }) => !pending.some(template => template.id === id))
    .map(template => applyTemplateLayoutDefaults(template, find(copy, template.id)))
  return {
    ...copy,
    templates: [...confirmed, ...pending],
    neverSent: copy.neverSent.filter(id => !listed.some(template => template.id === id)),
  }
}

/** Once for each branch: what the device held before it first saw the server's list. Nothing newer is overwritten. */
async function migrateLocalTemplatesV2(branch: string): Promise<void> {
  const flag = lsColon(`barcode_templates_v2_migrated:${branch}`)
  if (readSetting(flag) === '1') return
  const pending = (await readCopy(branch)).templates.filter(template => template._local_pending)
  let isDone = true
  for (const template of pending) {
    if ((await getTemplateBranchKey()) !== branch) return
    const { error } = await saveTemplateV2(template)
    if (error) warn('migrate template failed:', template.id, error)
    isDone &&= !error
  }
  if (!isDone) return warn('Some local templates could not be uploaded; keeping the local copy')
  try {
    localStorage.setItem(flag, '1')
  } catch {
    // Without room for the flag, the next listing looks once more.
  }
}

/** The newest version that can be had: the server's, else the device's. Null when the template is gone. */
export async function getTemplateV2(id: string): Promise<SavedTemplate | null> {
  const cached = find(await readCopy(await getTemplateBranchKey()), id)
  if (cached?._local_pending) return cached
  return barcodeTemplateRequest<SavedTemplate>(pathOf(id)).then(
    stored => stored && applyTemplateLayoutDefaults(stored, cached),
    () => cached ?? null,
  )
}

/**
 * On the device first, since the server may take long to answer: `onKept` is called as soon as nothing can be lost.
 * What the server does not take stays there. Throws a `Refusal` only when neither has it.
 */
export async function saveTemplateV2(design: BarcodeTemplateV2, onKept = () => {}): Promise<SaveResult> {
  const branch = await getTemplateBranchKey()
  const now = nowIsoUtc()
  const identity = design.id ? { id: design.id } : { id: newTemplateId(), created_at: now }
  const sent = toUploadTemplate({ ...design, ...identity })
  const waiting = { ...sent, updated_at: now, _local_pending: true }
  const kept = await changeCopy(branch, copy => {
    const before = find(copy, waiting.id)
    waiting.created_at = before?.created_at ?? now
    const from = before?._local_pending ? copy.madeFrom?.[waiting.id] : design.updated_at
    return withTemplate(copy, waiting, from)
  })
  if (kept) onKept()
  try {
    const template = await sendTemplate(sent, !design.id)
    changesSent++
    await changeCopy(branch, copy => withAnswer(copy, waiting, template))
    return { template, serverSaved: true, error: null }
  } catch (failure) {
    const error = errorMessage(failure)
    warn('save to server failed, saving locally:', error)
    if (!kept) throw new Refusal(`${NOT_KEPT} It did not reach the server either: ${error}`)
    return { template: waiting, serverSaved: false, error }
  }
}

/** A design that was saved here while this one was on its way stays. */
function withAnswer(copy: TemplateCopy, sent: SavedTemplate, template: SavedTemplate): TemplateCopy {
  const newest = find(copy, template.id)
  return newest && newest.updated_at !== sent.updated_at
    ? withTemplate(copy, newest, template.updated_at)
    : withTemplate(copy, template)
}

/** Whether another device has saved the template since the design that waits here was made from it. */
export async function isChangedOnServer(id: string): Promise<boolean> {
  const copy = await readCopy(await getTemplateBranchKey())
  const waiting = find(copy, id)
  if (!waiting?._local_pending) return false
  const stored = await barcodeTemplateRequest<SavedTemplate>(pathOf(id)).catch(() => null)
  // The answer to our own save may have been lost.
  return stored !== null && stored.updated_at !== copy.madeFrom?.[id] && !isSameDesign(waiting, stored)
}

const NOT_DESIGNED = ['is_default', 'created_at', 'updated_at', '_local_pending']
const isSameDesign = (one: SavedTemplate, other: SavedTemplate) =>
  Object.entries(one).every(
    ([field, value]) =>
      NOT_DESIGNED.includes(field) || JSON.stringify(value) === JSON.stringify(Reflect.get(other, field)),
  )

/** Throws a `Refusal` and changes nothing unless the server agreed: the template would come back. */
export async function deleteTemplateV2(id: string): Promise<void> {
  const branch = await getTemplateBranchKey()
  const isOnlyHere = (await readCopy(branch)).neverSent.includes(id)
  try {
    // Also then: the server may have stored it and its answer been lost.
    await barcodeTemplateRequest(pathOf(id), { method: 'DELETE' })
    changesSent++
  } catch (error) {
    warn('delete on server failed:', errorMessage(error))
    if (!isOnlyHere) throw error
  }
  await changeCopy(branch, copy => without(copy, id))
}

/** Throws a `Refusal` and changes nothing unless the server agreed. */
export async function setDefaultTemplateV2(id: string): Promise<void> {
  const branch = await getTemplateBranchKey()
  const before = await readCopy(branch)
  const onlyHere = before.neverSent.includes(id) && find(before, id)
  if (onlyHere) {
    await saveTemplateV2({ ...onlyHere, is_default: true })
    return
  }
  await barcodeTemplateRequest(`${pathOf(id)}/set-default`, { method: 'POST' }).catch(error => {
    warn('set-default on server failed:', errorMessage(error))
    throw error
  })
  changesSent++
  await changeCopy(branch, copy => ({
    ...copy,
    templates: copy.templates.map(template => ({ ...template, is_default: template.id === id })),
  }))
}

/** Null when the template is gone. */
export async function duplicateTemplateV2(id: string): Promise<SavedTemplate | null> {
  const source = await getTemplateV2(id)
  if (!source) return null
  const { id: _, created_at: __, updated_at: ___, ...design } = source
  const template_name = `${source.template_name || 'Untitled'} (copy)`
  return (await saveTemplateV2({ ...design, template_name, is_default: false })).template
}
