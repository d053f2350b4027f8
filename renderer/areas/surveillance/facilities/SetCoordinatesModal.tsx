/*
 * Asks for the latitude and longitude of one facility and saves them. A position can be typed,
 * taken from the device or brought back from the map; each way ends in the same draft, and nothing
 * is sent before the form is submitted. On the way to saving, a place outside the country has to
 * be confirmed. Meanwhile the dialog names the district the point lies in, and the former one if
 * it changes.
 */
import { Button, Group, Text } from '@mantine/core';
import { IconCurrentLocation, IconMapPin } from '@tabler/icons-react';
import { useState } from 'react';
import { asText } from '#core/kit/answers';
import { FormDialog } from '#ui/dialogs/FormDialog';
import { useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { NumberField } from '#ui/inputs/NumberField';
import { districtAt } from '../map/choroplethRules';
import { surveillanceApiClient } from '../services/surveillanceApiClient';
import { useCountryBoundaries } from '../shared/useCountryBoundaries';
import { outsideOf, type Position, positionProblem } from './positionRules';

/**
 * `lat` and `lng` are absent as long as no position has been set.
 */
export interface EditedFacility {
  id: string;
  name: string;
  lat?: number;
  lng?: number;
}

interface SetCoordinatesModalProps {
  facility: EditedFacility;
  countryCode: string | null;
  onClose: () => void;
  onSaved: () => void;
  /** Leads to the map, where a press tells the place. */
  onPick?: () => void;
  /** From the map: filled in, and saved by nobody but the person. */
  picked?: { lat: number; lng: number };
}

/**
 * How long the device may take, in milliseconds, before its failure callback is called.
 */
const GPS_MS = 8000;
/**
 * Cuts the long fractions of maps and devices to six decimals, about a tenth of a metre of
 * latitude. Number drops the trailing zeros: -13.83330012 becomes -13.8333.
 */
const six = (value: number) => Number(value.toFixed(6));

/** Says where a facility is. */
export function SetCoordinatesModal(props: SetCoordinatesModalProps) {
  const { facility, countryCode, onClose, onSaved, onPick, picked } = props;
  const prompt = usePrompt();
  const [status, setStatus] = useState('');
  const { geoJson } = useCountryBoundaries(countryCode);
  const draft = useDraft({
    first: { latitude: facility.lat ?? '', longitude: facility.lng ?? '' } as Position,
    check: position => {
      const problem = positionProblem(position);
      // One message for the pair, shown at the latitude.
      return problem ? { latitude: problem } : {};
    },
    save: ({ latitude, longitude }) =>
      surveillanceApiClient.setFacilityLocation(
        facility.id,
        { latitude: Number(latitude), longitude: Number(longitude) },
        facility,
      ),
    failed: 'Failed to save coordinates',
    done: `Position of ${facility.name} saved`,
    // The caller hears of the saved position before the dialog closes, so that it can load the
    // positions again.
    onDone: () => {
      onSaved();
      onClose();
    },
  });
  const [taken, setTaken] = useState<typeof picked>();
  // Takes a position from the map into the draft while rendering, once for each new object.
  // Without `taken` this would run at every render and overwrite what was typed afterwards. The
  // comparison is by identity, so pressing the same place again counts as a new choice.
  if (picked && picked !== taken) {
    setTaken(picked);
    draft.change({ latitude: six(picked.lat), longitude: six(picked.lng) });
  }

  const submit = async () => {
    // A position with a problem skips the question about the country and is left to the draft's
    // own check.
    const country = positionProblem(draft.values) ? undefined : outsideOf(countryCode, draft.values);
    // The question is asked only if outsideOf names a country; declining it leaves the dialog open
    // with its values.
    const isMeant =
      !country ||
      (await prompt.confirm({
        title: 'Location Outside Country',
        message: (
          <>
            These coordinates do not fall within {country}'s boundaries.
            <br />
            If this facility has a branch in another country, you can still proceed. Otherwise, go back and
            correct the coordinates.
          </>
        ),
        confirmLabel: 'Proceed Anyway',
        cancelLabel: 'Change Coordinates',
      }));
    if (isMeant) draft.submit();
  };
  // Fills in the fields without saving. The answer comes later through one of the two callbacks,
  // and the status line tells which.
  const locate = () => {
    if (!navigator.geolocation) return setStatus('Geolocation not supported');
    setStatus('Detecting…');
    navigator.geolocation.getCurrentPosition(
      ({ coords }) => {
        draft.change({ latitude: six(coords.latitude), longitude: six(coords.longitude) });
        setStatus('GPS location applied');
      },
      () => setStatus('Could not get GPS location'),
      { timeout: GPS_MS },
    );
  };

  const { latitude, longitude } = draft.values;
  // Decides whether a district is looked up and whether the line about it is shown.
  const isPlace = positionProblem(draft.values) === undefined;
  const features = geoJson?.type === 'FeatureCollection' ? geoJson.features : [];
  // Longitude comes first here, unlike in the fields, as districtAt takes it so. The result is
  // empty where no district holds the point.
  const nameAt = (lng: unknown, lat: unknown) => {
    const code = districtAt(Number(lng), Number(lat), features);
    // Without the test of `code`, an undefined result would equal the missing code of the first
    // feature that has none.
    return asText(features.find(({ properties }) => code && properties?.code === code)?.properties?.name);
  };
  const district = isPlace && nameAt(longitude, latitude);
  // What is counted there moves to another district with it.
  const former = facility.lat === undefined ? '' : nameAt(facility.lng, facility.lat);

  return (
    <FormDialog
      draft={{ ...draft, submit }}
      title="Set Coordinates"
      sub={facility.name}
      submit={draft.busy ? 'Saving…' : 'Save'}
      size={460}
      onClose={onClose}
    >
      <Group grow align="start">
        <NumberField label="Latitude" placeholder="-13.8333" {...draft.field('latitude')} />
        <NumberField label="Longitude" placeholder="-171.7667" {...draft.field('longitude')} />
      </Group>
      {isPlace && features.length > 0 && (
        <Text size="sm" mt="xs" role="status">
          {district ? (
            <>
              This point lies in <b>{district}</b>.
              {former && former !== district && ` So far it was ${former}.`}
            </>
          ) : (
            'This point lies in no district.'
          )}
        </Text>
      )}
      <Group gap="xs" mt="sm">
        <Button
          variant="default"
          size="xs"
          leftSection={<IconCurrentLocation size={15} />}
          onClick={locate}
          title="Takes the place where this computer is"
        >
          Use device GPS
        </Button>
        {onPick && (
          <Button variant="default" size="xs" leftSection={<IconMapPin size={15} />} onClick={onPick}>
            Show it on the map
          </Button>
        )}
        <Text size="sm" c="dimmed" role="status">
          {status}
        </Text>
      </Group>
    </FormDialog>
  );
}
