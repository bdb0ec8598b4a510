/*
 * Lays out the sample groups twice, each column under its own theme, with one layer of toasts
 * shared by both. Every group is mounted separately in each column, so a change made in the dark
 * one leaves the light one as it was.
 */
import type { ReactNode } from 'react'
import { Toasts } from '../../ui/layers/Toasts'
import { ButtonSamples, FieldSamples, ToggleSamples } from './controls'
import { FormSamples } from './forms'
import { IconSamples, LayerSamples, MarkSamples } from './layers'
import { ListSamples, TableSample } from './lists'
import { PageIconSamples } from './pageIcons'
import { DesignerSample, PaperSamples, PictureSamples } from './pictures'

/** Every part of the kit in every state, dark and light side by side. */
export function KitPage() {
  return (
    <>
      <div className="grid grid-cols-1 wide:grid-cols-2">
        <Samples theme="dark" />
        <Samples theme="light" />
      </div>
      <Toasts />
    </>
  )
}

/**
 * The theme is set on the wrapper, not on the document, which lets both stand on one page. The
 * page icons also receive it as a prop.
 */
function Samples({ theme }: { theme: string }): ReactNode {
  return (
    <div data-theme={theme} className="appearance-surface grid min-w-0 content-start gap-3 bg-bg p-4">
      <ButtonSamples />
      <FieldSamples />
      <FormSamples />
      <ToggleSamples />
      <LayerSamples />
      <PictureSamples />
      <PaperSamples />
      <DesignerSample />
      <MarkSamples />
      <TableSample />
      <ListSamples />
      <IconSamples />
      <PageIconSamples theme={theme} />
    </div>
  )
}
