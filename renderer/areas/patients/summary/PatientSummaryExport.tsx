import { Alert, Button, Checkbox, Radio, Select, SimpleGrid, TextInput } from '@mantine/core';
import { useDebouncedValue } from '@mantine/hooks';
import { IconPrinter } from '@tabler/icons-react';
import { useState } from 'react';
import { getFacilityName } from '#core/session/sessionStore';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { Dialog } from '#ui/dialogs/Dialog';
import { SaveFileButton } from '#ui/files/SaveFileButton';
import { DateInput } from '#ui/inputs/DateInput';
import { patientSummaryService, type SeasonalWorkerDetails } from '../services/patientSummaryService';
import { downloadPatientSummary, printPatientSummary } from './downloadPatientSummary';
import { IssuedSummariesList } from './IssuedSummariesList';
import { PatientSummaryPreview } from './PatientSummaryPreview';
import {
  NEW_SEASONAL_WORKER,
  SEASONAL_WORKER_SCHEMES,
  SENSITIVE_CATEGORIES,
  SUMMARY_PRESETS,
  summaryChecks,
  summaryOptions,
} from './summaryRules';
import './patient-summary.css';

export interface PatientSummaryExportProps {
  patientId: string;
  patientName: string;
  /** The referral that the summary goes with. */
  referralId?: string;
  onClose: () => void;
}

/** Issues a summary of the patient for another place, after showing what it will say. */
export function PatientSummaryExport(props: PatientSummaryExportProps) {
  const { patientId, patientName, referralId, onClose } = props;
  const [preset, setPreset] = useState('minimum');
  const [sensitive, setSensitive] = useState<string[]>([]);
  const [worker, setWorker] = useState(NEW_SEASONAL_WORKER);
  const [isListOpen, setIsListOpen] = useState(false);
  const options = summaryOptions(preset, sensitive, worker);
  // The preview follows what is typed once the typing rests.
  const [settled] = useDebouncedValue(JSON.stringify(options), 300);
  const preview = useLoaded({
    choice: [patientId, settled],
    load: () => patientSummaryService.preview(patientId, JSON.parse(settled)),
  });
  const order = { patientId, patientLabel: patientName, options, referralId };
  const pdf = useAction(() => downloadPatientSummary(order, 'pdf'));
  const fhir = useAction(() => downloadPatientSummary(order, 'fhir'));
  const print = useAction(() => printPatientSummary(order));
  const busy = pdf.busy || fhir.busy || print.busy;
  // Nobody issues what they have not seen.
  const isSeen = preview.data !== undefined && settled === JSON.stringify(options);

  return (
    <Dialog
      title="Patient summary"
      sub={patientName}
      size={1080}
      className="ps-dialog"
      onClose={onClose}
      busy={busy}
      foot={
        <>
          <Button variant="default" mr="auto" onClick={() => setIsListOpen(!isListOpen)}>
            {isListOpen ? 'Back to the preview' : 'Issued summaries'}
          </Button>
          <Button variant="default" disabled={!isSeen || busy} loading={fhir.busy} onClick={() => fhir.run()}>
            FHIR file
          </Button>
          <Button
            variant="default"
            leftSection={<IconPrinter size={16} />}
            disabled={!isSeen || busy}
            loading={print.busy}
            onClick={() => print.run()}
          >
            Print
          </Button>
          <SaveFileButton of={pdf} variant="filled" disabled={!isSeen || busy}>
            Download PDF
          </SaveFileButton>
        </>
      }
    >
      <div className="ps-columns">
        <div className="ps-choices">
          <Radio.Group label="What goes in" value={preset} onChange={setPreset}>
            {SUMMARY_PRESETS.map(({ value, label, help }) => (
              <Radio key={value} value={value} label={label} description={help} mt="xs" disabled={busy} />
            ))}
          </Radio.Group>
          {preset === 'seasonal_worker' && <SeasonalWorkerFields value={worker} onChange={setWorker} />}
          <Checkbox.Group
            label="Sensitive information"
            description="Left out unless you tick it for this summary."
            value={sensitive}
            onChange={setSensitive}
          >
            {SENSITIVE_CATEGORIES.map(({ value, label }) => (
              <Checkbox key={value} value={value} label={label} size="xs" mt={8} disabled={busy} />
            ))}
          </Checkbox.Group>
        </div>
        <div className="ps-preview">
          {isListOpen ? (
            <IssuedSummariesList patientId={patientId} onClose={() => setIsListOpen(false)} />
          ) : (
            <Loaded from={preview} failed="The preview could not be loaded.">
              {data => (
                <>
                  {summaryChecks(data.checks).map(({ message, isWarning }) => (
                    <Alert key={message} color={isWarning ? 'warning' : 'info'} p="xs" mb="xs">
                      {message}
                    </Alert>
                  ))}
                  <PatientSummaryPreview
                    print={data.print}
                    preset={preset}
                    facilityName={getFacilityName()}
                  />
                </>
              )}
            </Loaded>
          )}
        </div>
      </div>
    </Dialog>
  );
}

const WORKER_FIELDS: [field: keyof SeasonalWorkerDetails, label: string][] = [
  ['destination', 'Destination'],
  ['employer', 'Employer'],
  ['insurer', 'Insurer'],
  ['policyNumber', 'Policy number'],
];

interface SeasonalWorkerFieldsProps {
  value: SeasonalWorkerDetails;
  onChange: (value: SeasonalWorkerDetails) => void;
}

function SeasonalWorkerFields({ value, onChange }: SeasonalWorkerFieldsProps) {
  const set = (field: keyof SeasonalWorkerDetails, text: string) => onChange({ ...value, [field]: text });
  return (
    <SimpleGrid cols={2} spacing="xs" role="group" aria-label="Seasonal work">
      <Select
        className="ps-wide"
        label="Scheme"
        data={SEASONAL_WORKER_SCHEMES}
        allowDeselect={false}
        value={value.scheme}
        onChange={scheme => set('scheme', scheme ?? 'PALM')}
      />
      <TextInput
        className="ps-wide"
        label={value.scheme === 'other' ? 'Name of the scheme' : 'Details of the scheme'}
        value={value.schemeDetail}
        onChange={event => set('schemeDetail', event.currentTarget.value)}
      />
      {WORKER_FIELDS.map(([field, label]) => (
        <TextInput
          key={field}
          label={label}
          value={value[field]}
          onChange={event => set(field, event.currentTarget.value)}
        />
      ))}
      <DateInput
        label="Pre-departure check"
        value={value.predepartureCheckDate}
        onChange={event => set('predepartureCheckDate', event.target.value)}
      />
    </SimpleGrid>
  );
}
