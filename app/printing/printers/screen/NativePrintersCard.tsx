/*
 * A form for adding a USB, network or Bluetooth printer to the Android app. All inputs live in one
 * form object, into which set merges changes. Searching and adding both go through run, which
 * clears the old status and lets the task hold any fault. A search fills the device list, which
 * also suggests the name; adding checks scope and fields, saves the printer and has the printers
 * detected again.
 */
import { useEffect, useState } from 'react'
import { isPort, USUAL_PRINTER_PORT } from '../../../../common/printers/networkPrinter'
import { Refusal } from '../../../../common/refusal'
import { nativeDevice } from '../../../foundation/shells/nativeDevice'
import { Button } from '../../../ui/controls/Button'
import { Card } from '../../../ui/controls/Card'
import { Select } from '../../../ui/controls/Select'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { Message } from '../../../ui/form/Message'
import { TextField } from '../../../ui/form/TextField'
import { TypedFigureField } from '../../../ui/form/TypedFigureField'
import { useTask } from '../../../ui/form/useTask'
import {
  addShellPrinter,
  listShellDevices,
  nativePrinterScope,
  type ShellDevice,
  supportsAndroidBluetoothPrinters,
} from '../../dispatch/transports/shellPrinters'
import { autoDetectPrinters } from '../detection'
import { ShellDevicePicker } from './ShellDevicePicker'
import { useShellScope } from './useShellScope'

/**
 * Declared const so that the values stay literal types, from which the form's transport takes its
 * type.
 */
const CONNECTIONS = [
  { value: 'usb', label: 'Android USB' },
  { value: 'network', label: 'Wi-Fi / LAN (raw TCP)' },
  { value: 'bluetooth', label: 'Bluetooth Classic' },
] as const

/**
 * Both the starting values and, through typeof, the type of the form. The casts are needed because
 * an empty array or a bare null would give too narrow a type.
 */
const EMPTY = {
  transport: 'usb' as (typeof CONNECTIONS)[number]['value'],
  devices: [] as ShellDevice[],
  device: '',
  /** Null: that of the chosen device. */
  name: null as string | null,
  host: '',
  port: String(USUAL_PRINTER_PORT),
  barcode: false,
}

/**
 * Gives the first fault, or false when there is none. The address is looked at only for a network
 * printer: a USB printer with a device and a name gives false whatever host and port hold.
 */
function faultOf({ transport, device, host, port }: typeof EMPTY, name: string): string | false {
  if (transport === 'bluetooth' && !device) return 'Find and select the paired Bluetooth printer.'
  if (transport === 'usb' && !device) return 'Find and select the connected USB printer.'
  if (!name) return 'Enter a printer name.'
  const hasAddress = host.trim() !== '' && isPort(port.trim())
  return transport === 'network' && !hasAddress && 'Enter the printer IP and a valid TCP port.'
}

/** Adds a printer that the Android app drives by itself. */
export function NativePrintersCard() {
  const [form, setForm] = useState(EMPTY)
  const [status, setStatus] = useState('')
  // Starts false, so Bluetooth is not offered until the shell has said that it supports it.
  const [hasBluetooth, setBluetooth] = useState(false)
  // Its scope is compared with the current one when a printer is added, and without a scope the
  // add button stays disabled.
  const opened = useShellScope()
  const task = useTask()
  // The void makes the effect return undefined; React would otherwise be given a promise where it
  // expects a cleanup function.
  useEffect(() => void supportsAndroidBluetoothPrinters().then(setBluetooth), [])

  const { transport, devices, device, host, port, barcode } = form
  // A typed name wins, even an empty one, since only null falls through to the chosen device. With
  // name null and a device called "Till" chosen, the field shows "Till"; with no device it is
  // empty.
  const name = form.name ?? devices.find(one => one.device === device)?.name ?? ''
  // Merges into the latest state rather than that of this render, so a search that ends late does
  // not undo other fields.
  const set = (fields: Partial<typeof EMPTY>) => setForm(before => ({ ...before, ...fields }))

  // The old status goes first, so that an earlier success does not stand beside a new fault.
  function run(work: () => Promise<unknown>, fallback?: string) {
    setStatus('')
    return task.run(work, fallback)
  }

  // Devices of one connection mean nothing to another, so list, choice and name are dropped. Host,
  // port and the barcode switch stay.
  function changeConnection(transport: typeof EMPTY.transport) {
    set({ transport, devices: [], device: '', name: null })
    setStatus('')
    task.setFault('')
  }

  async function find() {
    const isBluetooth = transport === 'bluetooth'
    // A failed search empties the list, so no outdated device can be added, and passes the error
    // on for the task to show.
    const found = await listShellDevices(isBluetooth ? 'bluetooth' : 'usb').catch(error => {
      set({ devices: [], device: '' })
      throw error
    })
    // What is plugged in is most likely meant; what is paired may as well be a headset.
    const first = isBluetooth ? '' : (found[0]?.device ?? '')
    // An earlier choice survives if it is still found. With A chosen and only B and C found, USB
    // moves to B, while Bluetooth goes back to no choice.
    const chosen = found.some(one => one.device === device) ? device : first
    // The name is given up only when the device changed, so searching again does not wipe what was
    // typed.
    set({ devices: found, device: chosen, ...(chosen !== device && { name: null }) })
    if (isBluetooth && found.length === 0) {
      setStatus('No paired Bluetooth Classic devices found. Pair your printer in Android Settings.')
    }
  }

  async function add() {
    // Asked anew at the moment of adding, because the printer is saved for a user and business or
    // branch that may have changed since the card was opened.
    if ((await nativePrinterScope()) !== opened.scope) {
      throw new Refusal('The business or branch changed. Close and reopen Printer Settings.')
    }
    // The name is passed separately, since form.name is null while the suggestion is shown.
    const fault = faultOf(form, name.trim())
    if (fault) throw new Refusal(fault)
    // Only a network printer sends its host. An empty port becomes 0 and so the usual one; for a
    // network printer faultOf has already turned an empty or invalid port away.
    const address = { host: transport === 'network' ? host : '', port: Number(port) || USUAL_PRINTER_PORT }
    await addShellPrinter({ name: name.trim(), transport, device, ...address, barcode })
    await autoDetectPrinters()
    setStatus('Android printer added. Select it for Receipt or Barcode, then use Test print.')
    // Back to the suggested name. A network printer has no device to suggest one, so its field
    // becomes empty and the next needs a new name.
    set({ name: null })
  }

  return (
    <Card title="Android printers">
      <fieldset
        aria-label="Android printers"
        disabled={task.isBusy}
        className="grid min-w-0 grid-cols-1 gap-3.5"
      >
        <p className="text-muted">
          Receipt paper size comes from Receipt Settings. Barcode labels use your label template.
        </p>
        <Message isFault>{task.fault || opened.fault}</Message>
        <Message>{status}</Message>
        <Select
          label="Connection"
          options={CONNECTIONS.filter(({ value }) => value !== 'bluetooth' || hasBluetooth)}
          value={transport}
          onChange={changeConnection}
        />
        {transport === 'network' ? (
          <div className="grid grid-cols-[minmax(0,1fr)_7rem] gap-3">
            <TextField
              label="Printer IP / local host"
              placeholder="192.168.1.50"
              autoCapitalize="none"
              value={host}
              onChange={host => set({ host })}
            />
            <TypedFigureField label="TCP port" kind="whole" value={port} onChange={port => set({ port })} />
          </div>
        ) : (
          <ShellDevicePicker
            isBluetooth={transport === 'bluetooth'}
            devices={devices}
            value={device}
            onChange={device => set({ device, name: null })}
            onFind={() => run(find)}
            onOpenSettings={() => run(() => nativeDevice.openBluetoothSettings())}
          />
        )}
        <TextField label="Printer name" maxLength={120} value={name} onChange={name => set({ name })} />
        <ToggleRow label="Barcode / label printer" checked={barcode} onChange={barcode => set({ barcode })} />
        <div>
          <Button
            variant="accent-soft"
            busy={task.isBusy}
            disabled={!opened.scope}
            onClick={() => run(add, 'Could not add printer.')}
          >
            {task.isBusy ? 'Working…' : 'Add Android printer'}
          </Button>
        </div>
        <p className="text-sm text-muted">
          Saved on this device for the signed-in user and selected business/branch. No localhost helper is
          needed.
        </p>
      </fieldset>
    </Card>
  )
}
