import { Box, Text } from '@mantine/core';
import { formatDateTime } from '#core/kit/dates';
import { Dialog } from '#ui/dialogs/Dialog';
import { type Fact, FactList } from '#ui/page/FactList';
import { freeItems, REQUIRED_ITEMS } from '../consent/consentRules';
import { StoredDocument } from '../pieces';
import type { Consent, Trial } from '../services/researchRecords';
import { SIGNATURE_METHODS } from '../vocabulary';

interface ConsentRecordProps {
  consent: Consent;
  study: Trial;
  onClose: () => void;
}

const answerText = (answer: unknown): string =>
  typeof answer === 'boolean' ? (answer ? 'Yes' : 'No') : 'Not asked';

/** What one participant agreed to, and the form they signed. */
export function ConsentRecord({ consent, study, onClose }: ConsentRecordProps) {
  const { studyCode, formVersion, language, consentedAt, signatureMethod, items, documentKey } = consent;
  const form = study.consentForms.find(({ version }) => version === formVersion);
  const agreements = Object.keys(items).length > 0 ? [...REQUIRED_ITEMS, ...freeItems(form)] : [];
  return (
    <Dialog
      title={`Consent of ${studyCode}`}
      sub={`${study.protocolNumber}, ${study.title}`}
      onClose={onClose}
    >
      <FactList
        facts={[
          ['Form', `Version ${formVersion}, ${language}`],
          ['Signed', `${formatDateTime(consentedAt)}, ${SIGNATURE_METHODS.label(signatureMethod)}`],
          ['Taken by', consent.takenByName],
          ['Witness', consent.witnessName],
          ...agreements.map(({ key, label }): Fact => [label, answerText(items[key]), true]),
        ]}
      />
      {documentKey && (
        <Box mt="md">
          <StoredDocument name="Signed form" documentKey={documentKey} />
          <Text size="xs" c="dimmed" mt={4}>
            It shows who the participant is. Opening it is written to the audit log with your name.
          </Text>
        </Box>
      )}
    </Dialog>
  );
}
