/*
 * Shows an address as a button that opens a map picker, or as a text box, and reports both through
 * the same `onChange`. The box appears where there is no online map or once the person asks to
 * type; that choice is not undone while the field stays mounted. The text shown comes from
 * `value`, so the parent has to store what it is given.
 */
import { InputBase, TextInput } from '@mantine/core';
import { IconChevronRight, IconMapPin } from '@tabler/icons-react';
import { useState } from 'react';
import { MapAddressPicker } from './MapAddressPicker';
import { type AddressChange, pickedAddress, type StartPoint, typedAddress } from './mapPlaceRules';
import { hasOnlineMap } from './mapService';

interface AddressMapFieldProps {
  /** The address as text. */
  value?: string | null;
  /**
   * Called at each change of the typed text, but for the map only on confirming.
   */
  onChange: (address: AddressChange) => void;
  label?: string;
  placeholder?: string;
  initial?: StartPoint | null;
  className?: string;
}

/** An address pointed at on a map; typed where there is none. */
export function AddressMapField(props: AddressMapFieldProps) {
  const {
    onChange,
    label = 'Address',
    placeholder = 'Click to pick address on map',
    initial,
    className,
  } = props;
  const value = props.value ?? '';
  const [open, setOpen] = useState(false);
  const [typing, setTyping] = useState(false);

  // Asking to type moves the focus into the box and drops the notice about the missing map; a
  // missing map alone does neither.
  if (typing || !hasOnlineMap()) {
    return (
      <TextInput
        className={className}
        label={label}
        description={typing ? undefined : 'The online map is not available here: type the address.'}
        inputWrapperOrder={['label', 'input', 'description', 'error']}
        autoFocus={typing}
        value={value}
        onChange={event => onChange(typedAddress(event.currentTarget.value))}
      />
    );
  }
  return (
    <>
      <InputBase
        className={className}
        component="button"
        type="button"
        pointer
        label={label}
        leftSection={<IconMapPin size={18} />}
        rightSection={<IconChevronRight size={16} />}
        rightSectionPointerEvents="none"
        aria-label={`${label}: ${value || placeholder}`}
        aria-haspopup="dialog"
        onClick={() => setOpen(true)}
      >
        <span className="address-map-text" data-empty={!value || undefined}>
          {value || placeholder}
        </span>
      </InputBase>
      <MapAddressPicker
        open={open}
        deriveLocality
        initial={initial}
        facilityName={value || label}
        onClose={() => setOpen(false)}
        onConfirm={place => {
          // If `value` is empty too, the point is sent with an empty address.
          const picked = pickedAddress(place);
          // Where no address is known, the one that stands there stays, and only the point is new.
          onChange({ ...picked, address: picked.address || value });
          setOpen(false);
        }}
        onTypeInstead={() => {
          // Both updates land in one render, where the text box replaces the button and the picker
          // together.
          setTyping(true);
          setOpen(false);
        }}
      />
    </>
  );
}
