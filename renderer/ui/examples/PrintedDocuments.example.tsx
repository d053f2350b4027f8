import { Button, Group } from '@mantine/core';
import { useState } from 'react';
import { PrintableDocumentDialog } from '#ui/print/PrintableDocumentDialog';
import { buildPrintableDocumentHtml, type PrintableDocumentKind } from '#ui/print/printableDocuments';
import { printedRecords } from './printedRecords';

const kinds = Object.keys(printedRecords) as PrintableDocumentKind[];

/** Certificates, cards and bills: their page from the server's record, and the dialog that shows it. */
function Opened({ first }: { first?: PrintableDocumentKind }) {
  const [kind, setKind] = useState(first);
  return (
    <Group p="lg">
      {kinds.map(each => (
        <Button key={each} variant="default" onClick={() => setKind(each)}>
          {printedRecords[each].title}
        </Button>
      ))}
      {kind && (
        <PrintableDocumentDialog
          title={`${printedRecords[kind].title} Preview`}
          html={buildPrintableDocumentHtml(kind, printedRecords[kind].record, { currency: 'PGK' })}
          fileName={`${kind}.pdf`}
          onClose={() => setKind(undefined)}
        />
      )}
    </Group>
  );
}

export const BirthCertificate = () => <Opened first="birth_certificate" />;
export const StillbirthCertificate = () => <Opened first="stillbirth_certificate" />;
export const DeathCertificate = () => <Opened first="death_certificate" />;
export const VaccinationCard = () => <Opened first="vaccination_card" />;
export const MedicalBill = () => <Opened first="medical_bill" />;
