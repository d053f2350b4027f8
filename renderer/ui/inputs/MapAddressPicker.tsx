/*
 * Lets somebody find a point on a map and hands its address to the caller. `useAddressMap` holds
 * the map and the place; this component adds the search text, the messages and the buttons. A
 * search moves the map through `goTo`, and the address that belongs to the point comes back as
 * `place`. It can be confirmed once it is there and no lookup is running.
 */
import { Button, Group, Text, TextInput } from '@mantine/core';
import { IconMapPin, IconSearch } from '@tabler/icons-react';
import { type KeyboardEvent, useState } from 'react';
import { useAction } from '#ui/data/useAction';
import { Dialog } from '#ui/dialogs/Dialog';
import type { MapPlace, StartPoint } from './mapPlaceRules';
import { useAddressMap } from './useAddressMap';
import './inputs.css';

interface MapAddressPickerProps {
  open: boolean;
  /** Also names the locality of the point; without it `village` stays empty. */
  deriveLocality?: boolean;
  initial?: StartPoint | null;
  /** Text of the pin's bubble. */
  facilityName?: string;
  /**
   * Confirming does not call this; a caller that wants the dialog gone then must close it in
   * `onConfirm`.
   */
  onClose: () => void;
  onConfirm: (place: MapPlace) => void;
  /** Offered where the map cannot be reached. */
  onTypeInstead?: () => void;
}

/** A map on which a pin names an address. */
export function MapAddressPicker({ open, ...picker }: MapAddressPickerProps) {
  // The inner component is mounted only while open, so its search text and the state of its hooks
  // start anew each time, with `initial` read again.
  return open ? <OpenPicker {...picker} /> : null;
}

function OpenPicker(props: Omit<MapAddressPickerProps, 'open'>) {
  const { deriveLocality = false, initial, facilityName, onClose, onConfirm, onTypeInstead } = props;
  const [text, setText] = useState('');
  // When the hook reports a point, the search text is emptied, as it may no longer fit the place.
  const map = useAddressMap({ initial, pinLabel: facilityName, onPoint: () => setText('') });
  // Finding nothing is thrown as an error, so that it is told under the text field like any other
  // failure of the search.
  const search = useAction(async (wanted: string) => {
    if (!(await map.goTo(wanted))) throw new Error('No place was found by that name.');
  });
  const { place, resolving } = map;

  const searchOnEnter = (event: KeyboardEvent) => {
    if (event.key !== 'Enter') return;
    // Enter would otherwise submit a form around the field. This holds for a blank text too, which
    // starts no search; "  Main Street " is searched as "Main Street".
    event.preventDefault();
    if (text.trim()) search.run(text.trim());
  };
  // Without `deriveLocality` the caller gets a copy with an empty `village`; the place held by the
  // map stays as it is. With no place, nothing is reported.
  const confirm = () => place && onConfirm(deriveLocality ? place : { ...place, village: '' });

  return (
    <Dialog
      title="Choose the address on the map"
      size={760}
      onClose={onClose}
      foot={
        <>
          <Button variant="default" onClick={onClose}>
            Cancel
          </Button>
          <Button disabled={!place || resolving} onClick={confirm}>
            Use this address
          </Button>
        </>
      }
    >
      {map.unavailable ? (
        <div className="address-map-note" role="alert">
          <Text>The map could not be loaded. Check the connection and try again.</Text>
          {onTypeInstead && (
            <Button variant="subtle" onClick={onTypeInstead}>
              Type the address instead
            </Button>
          )}
        </div>
      ) : (
        <>
          <TextInput
            aria-label="Find a place"
            placeholder="Find a street, village or town"
            leftSection={<IconSearch size={16} />}
            mb="sm"
            value={text}
            error={search.error}
            onChange={event => {
              // An error belongs to the text that was searched, so it goes as soon as that text is
              // edited.
              setText(event.currentTarget.value);
              search.clearError();
            }}
            onKeyDown={searchOnEnter}
          />
          <div ref={map.mapRef} className="address-map" />
          <Group role="status" gap="xs" mih={44} my="sm" wrap="nowrap">
            <IconMapPin size={18} aria-hidden="true" />
            <Text size="sm" c={place && !resolving ? undefined : 'dimmed'}>
              {resolving && 'Looking up the address…'}
              {!resolving && map.failed && 'No address was found for this point.'}
              {!resolving && !map.failed && (place?.formattedAddress || 'Click on the map to drop the pin.')}
            </Text>
            {!resolving && map.failed && (
              <Button variant="subtle" size="compact-sm" onClick={onTypeInstead}>
                Type the address instead
              </Button>
            )}
          </Group>
        </>
      )}
    </Dialog>
  );
}
