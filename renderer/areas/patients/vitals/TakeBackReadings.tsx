import { Button, Text } from '@mantine/core';
import {
  formatGlucose,
  formatHeight,
  formatTemperature,
  formatWeight,
  withUnit,
} from '#core/display/measures';
import { asText, idOf } from '#core/kit/answers';
import { momentText } from '#core/kit/dates';
import { capital } from '#core/kit/words';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { Row, Rows } from '#ui/page/Rows';
import { patientName } from '#ui/people/patientFacts';
import { type RecordedReading, readingSlips } from '../services/readingSlips';
import { type VitalSlug, vitalLabel } from '../services/vitalTypes';
import type { TakeBackDialogProps } from '../shared/vitals/TakeBackDialog';

/** What people read in units that they choose; in another one than the usual it stands as it was recorded. */
const CHOSEN: Readonly<Record<string, readonly [unit: string, format: (value: number) => string]>> = {
  glucose: ['mg/dL', formatGlucose],
  temperature: ['C', formatTemperature],
  weight: ['kg', formatWeight],
  height: ['cm', formatHeight],
};

/** "Temperature 37.2 °C" */
function readingText({ kind, value, unit }: RecordedReading): string {
  const [usual, format] = CHOSEN[kind] ?? [];
  const shown =
    format && unit === usual
      ? format(Number(value))
      : unit.startsWith('/')
        ? `${value}${unit}`
        : withUnit(value, unit === 'F' ? '°F' : unit);
  return `${capital(vitalLabel(kind as VitalSlug))} ${shown}`;
}

export function TakeBackReadings({ patient, onClose }: TakeBackDialogProps) {
  const patientId = idOf(patient) || asText(patient.patientId);
  const slips = useLoaded({
    choice: [patientId],
    when: patientId !== '',
    load: signal => readingSlips.get(patientId, signal),
    changes: ['patient-vitals'],
  });
  const prompt = usePrompt();
  const takeBack = useAction(
    async (reading: RecordedReading) => {
      const what = readingText(reading);
      const reason = await prompt.ask({
        title: `Take back ${what}?`,
        message: `For ${patientName(patient)} it counts nowhere any more. Record the right value afterwards.`,
        label: 'What was wrong',
        placeholder: 'e.g. Typed 5 instead of 50',
        check: text => (text.length < 3 ? 'Say why, in at least 3 characters' : undefined),
        confirmLabel: 'Take back',
        cancelLabel: 'Keep it',
      });
      if (reason === undefined) return '';
      await readingSlips.takeBack(patientId, reading._id, reason);
      return `${what} taken back`;
    },
    { done: text => text, failed: 'The reading could not be taken back.', reload: slips },
  );
  return (
    <Dialog
      title="Take back a reading"
      sub={patientName(patient)}
      onClose={onClose}
      busy={takeBack.busy}
      foot={leave => (
        <Button variant="default" onClick={leave} disabled={takeBack.busy}>
          Close
        </Button>
      )}
    >
      <ActionError of={takeBack} />
      <Loaded from={slips} failed="The readings could not be loaded.">
        {({ own, takenBack }) => (
          <>
            <Text size="sm" c="dimmed" mb="xs">
              You can take back your own reading for 60 minutes after recording it.
            </Text>
            {own.length === 0 && <Text mb="md">No reading of yours can be taken back here now.</Text>}
            <Rows label="Recorded by you" rows={own}>
              {reading => (
                <Row
                  key={reading._id}
                  title={readingText(reading)}
                  detail={`Measured ${momentText(reading.recordedAt)}`}
                >
                  <Button
                    variant="default"
                    size="xs"
                    disabled={takeBack.busy}
                    loading={takeBack.running?.[0]._id === reading._id}
                    onClick={() => takeBack.run(reading)}
                  >
                    Take back
                  </Button>
                </Row>
              )}
            </Rows>
            {takenBack.length > 0 && (
              <>
                <Text fw={600} mt="md" mb="xs">
                  Taken back
                </Text>
                <Rows label="Taken back" rows={takenBack} pageSize={5}>
                  {reading => (
                    <Row
                      key={reading._id}
                      done
                      title={<s>{readingText(reading)}</s>}
                      detail={`Measured ${momentText(reading.recordedAt)}, taken back ${momentText(reading.takenBackAt)} by ${reading.by}: ${reading.reason}`}
                    />
                  )}
                </Rows>
              </>
            )}
          </>
        )}
      </Loaded>
    </Dialog>
  );
}
