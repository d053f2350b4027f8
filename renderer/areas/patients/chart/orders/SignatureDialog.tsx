import { Alert, Skeleton } from '@mantine/core';
import type { MedicationOrder } from '#areas/pharmacy/services/medicationOrdersService';
import { storageService } from '#core/files/storageService';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { useLoaded } from '#ui/data/useLoaded';
import { toSafeImageSource } from '#ui/documents/viewer/avatarSource';
import { RecordDialog } from '../../shared/cards/RecordDialog';
import { signatureOf } from './medicationSignature';

function Picture({ fileKey }: { fileKey: string }) {
  const picture = useLoaded({
    choice: [fileKey],
    load: async () => toSafeImageSource((await storageService.resolveImageUrl(fileKey)) ?? '', true) ?? null,
  });
  if (picture.loading) return <Skeleton height={90} width={240} />;
  if (!picture.data) return <Alert color="critical">Failed to load signature image.</Alert>;
  return <img className="pd-signature" src={picture.data} alt="Signature" />;
}

/** Who signed a prescription. */
export function SignatureDialog({ order, onClose }: { order: MedicationOrder; onClose: () => void }) {
  const signature = signatureOf(order);
  const { fileKey, isElectronic, isConfirmed, signedDate } = signature;
  const image = fileKey ? (
    !isElectronic && <Picture fileKey={fileKey} />
  ) : (
    <span className="pd-quiet">No signature file is available for this medication.</span>
  );
  return (
    <RecordDialog
      title="Signature"
      sub={signature.title}
      onClose={onClose}
      facts={[
        ['Signed by', signature.signer],
        ['Designation', signature.designation],
        ['Facility', signature.facility],
        ['Date', signedDate && formatDateTime(signedDate, 'short')],
        ['Encounter', signature.encounterId],
        [
          'Signature',
          isElectronic && (
            <Tag color={isConfirmed ? 'good' : 'warning'}>
              {isConfirmed
                ? 'Signed electronically'
                : 'Signed electronically on this machine, not confirmed by the server'}
            </Tag>
          ),
        ],
        ['Image', image],
      ]}
    />
  );
}
