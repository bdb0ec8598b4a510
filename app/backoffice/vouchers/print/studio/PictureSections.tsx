/*
 * Lets the user choose the pictures of a voucher: the background, for one amount or as the
 * default, and the logo. Ready-made backgrounds are saved by id, while picked files are first
 * shrunk and then saved as pictures in the design. An own background takes the place of the
 * ready-made ones until it is emptied. Both sections hand their changes to the `save` they are
 * given and keep no state.
 */
import { VOUCHER_BACKGROUNDS } from '../../../../../common/vouchers/backgrounds'
import type { VoucherPrintSettings } from '../../../../../common/vouchers/printSettings'
import { formatVoucherMoney } from '../../../../../common/vouchers/voucher'
import { errorMessage } from '../../../../foundation/errors/errorMessage'
import { showToast } from '../../../../foundation/events'
import { pickFiles } from '../../../../foundation/pickFiles'
import type { ShrinkOptions } from '../../../../foundation/pictures/shrinkPicture'
import { Button } from '../../../../ui/controls/Button'
import { ChipGroup } from '../../../../ui/controls/Chip'
import { ToggleRow } from '../../../../ui/controls/ToggleRow'
import { voucherBackgroundDataUrl } from '../card/backgroundPicture'
import { importImageFile } from '../card/pictures'
import type { DesignChange } from '../design/changes'
import { backgroundIdOf } from '../sheets/voucherSheets'
import { Section, Tile, Tiles } from './Section'

export interface SectionProps {
  design: VoucherPrintSettings
  /**
   * Takes just the part of the design that changes. The message is left out for small switches
   * such as the logo's background.
   */
  save: (change: DesignChange, message?: string) => void
}

/**
 * Made once as the module loads, since the pictures do not depend on the design.
 */
const BACKGROUNDS = VOUCHER_BACKGROUNDS.map(one => ({ ...one, picture: voucherBackgroundDataUrl(one.id) }))

/**
 * Shared by background and logo. A failed import, or an error thrown by `onPicked` itself, becomes
 * a toast instead of a rejected promise.
 */
async function pickPicture(size: ShrinkOptions, onPicked: (picture: string) => void): Promise<void> {
  const [file] = await pickFiles({ accept: 'image/*' })
  try {
    // Without a file nothing is saved and the design stays as it was.
    if (file) onPicked(await importImageFile(file, size))
  } catch (error) {
    showToast(errorMessage(error), { type: 'error' })
  }
}

interface BackgroundSectionProps extends SectionProps {
  /**
   * Amounts as text, since they serve as keys of `byAmount`. They are turned into numbers just to
   * be shown.
   */
  amounts: readonly string[]
  /**
   * Undefined while no single amount is picked: a choice then sets the default alone.
   */
  amount: string | undefined
  onAmount: (amount: string | undefined) => void
}

/**
 * The marked tile comes from the same rule that printing uses. With an own picture that rule gives
 * an empty id, so no ready-made tile is marked.
 */
export function BackgroundSection({ design, save, amounts, amount, onAmount }: BackgroundSectionProps) {
  function choose({ id, name }: (typeof BACKGROUNDS)[number]) {
    // The own picture must be emptied, or it would go on covering the background just chosen.
    // Choosing mint for 500 saves mint as the default as well as `{ 500: 'mint' }`.
    const change = { defaultId: id, background: '' }
    if (!amount) save(change, `Using ${name}`)
    else
      save(
        { ...change, byAmount: { [amount]: id } },
        `Using ${name} for ${formatVoucherMoney(Number(amount))}`,
      )
  }
  // A background fills the whole card, so it keeps up to 1400 pixels on its longest side, where
  // the logo below keeps 480.
  const pick = () =>
    pickPicture({ longestSide: 1400, quality: 0.72 }, background =>
      save({ background }, 'Custom image saved'),
    )

  return (
    <Section title="Background" hint="Each amount keeps its own design. Use your own image if you want.">
      {amounts.length > 1 && (
        <ChipGroup
          label="Amount"
          options={amounts.map(value => ({ value, label: formatVoucherMoney(Number(value)) }))}
          value={amount}
          onChange={onAmount}
        />
      )}
      <Tiles label="Default backgrounds">
        {BACKGROUNDS.map(one => (
          <Tile
            key={one.id}
            picture={<img src={one.picture} alt="" className="w-full rounded-small" />}
            on={one.id === backgroundIdOf(design, amount)}
            onClick={() => choose(one)}
          >
            {one.name}
          </Tile>
        ))}
      </Tiles>
      <div className="flex flex-wrap gap-2">
        <Button variant="quiet" onClick={pick}>
          {design.background ? 'Change custom image' : 'Custom image'}
        </Button>
        {design.background && (
          <Button variant="ghost" onClick={() => save({ background: '' }, 'Using default backgrounds')}>
            Use default backgrounds
          </Button>
        )}
      </div>
    </Section>
  )
}

/**
 * The design's own logo comes first. Emptying it brings back the receipt's logo if there is one,
 * which is why the button's label depends on `receiptLogo`.
 */
export function LogoSection({ design, save, receiptLogo }: SectionProps & { receiptLogo: string }) {
  const withoutOwn = receiptLogo
    ? 'Using the logo from your bill receipt.'
    : 'No logo yet. Add one, or set it in receipt settings.'
  const pick = () => pickPicture({ longestSide: 480, quality: 0.85 }, logo => save({ logo }, 'Logo saved'))
  return (
    <Section title="Logo" hint={design.logo ? 'Using the logo you added.' : withoutOwn}>
      <div className="flex flex-wrap gap-2">
        <Button variant="quiet" onClick={pick}>
          {design.logo ? 'Change logo' : 'Add logo'}
        </Button>
        {design.logo && (
          <Button variant="ghost" onClick={() => save({ logo: '' }, 'Logo reset')}>
            {receiptLogo ? 'Use bill logo' : 'Remove logo'}
          </Button>
        )}
      </div>
      <ToggleRow
        label="Remove the logo background automatically"
        checked={design.style.logoTransparent}
        onChange={logoTransparent => save({ style: { logoTransparent } })}
      />
    </Section>
  )
}
