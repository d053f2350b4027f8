/*
 * Shows the competing versions of one record side by side with their field differences, and lets
 * one be kept. ConflictLogDetailModal only decides whether there is a pair; Versions holds the
 * state and draws a VersionCard for each version. Choosing a card asks for confirmation and then
 * hands the version to useDecision, which saves it and supplies the message. While that runs, and
 * after it is done, the buttons of all cards are disabled.
 */
import { Button, Table } from '@mantine/core';
import { formatDateTime } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { Dialog } from '#ui/dialogs/Dialog';
import { usePrompt } from '#ui/dialogs/usePrompt';
import type { PatientIdentityPair, RecordVersion } from '../services/patientIdentityPair';
import { chosenVersion } from './auditRules';
import { DecisionMessage } from './DecisionMessage';
import { useDecision } from './useDecision';
import './audit.css';

const NONE = 'N/A';

interface VersionCardProps {
  version: RecordVersion;
  title: string;
  item: PatientIdentityPair;
  /** This one is being saved. */
  saving: boolean;
  /**
   * True for all cards at once, not just for the one being saved, so no second version can be
   * chosen meanwhile.
   */
  disabled: boolean;
  onChoose: () => void;
}

function VersionCard({ version, title, item, saving, disabled, onChoose }: VersionCardProps) {
  // The version's own location goes before that of the pair.
  const place = version.patientLocation || item.location;
  // Joins only what is there: 'Age 42 • North' with both, 'North' without an age, so no stray dot
  // is left.
  const about = [version.patientAge && `Age ${version.patientAge}`, place].filter(Boolean).join(' • ');
  return (
    <section className="sa-version" aria-label={title}>
      <header>
        <div>
          <h3>{title}</h3>
          <small>{[version.authorName || NONE, version.authorRole].filter(Boolean).join(' · ')}</small>
        </div>
        <div>
          <b>{version.patientName || item.patientName || NONE}</b>
          <small>{about}</small>
        </div>
        <div>
          <small>Time Stamp</small>
          <b>{formatDateTime(version.timeStamp, 'short', NONE)}</b>
        </div>
        <Button disabled={disabled} onClick={onChoose}>
          {saving ? 'Saving…' : 'Choose'}
        </Button>
      </header>
      <Table>
        <Table.Thead>
          <Table.Tr>
            <Table.Th>Field</Table.Th>
            <Table.Th>Before</Table.Th>
            <Table.Th>After</Table.Th>
          </Table.Tr>
        </Table.Thead>
        <Table.Tbody>
          {version.fields.map(({ field, before, after, changed }) => (
            <Table.Tr key={field} data-changed={changed || undefined}>
              <Table.Td>{field}</Table.Td>
              <Table.Td>{before || '-'}</Table.Td>
              <Table.Td>
                {after || '-'} {changed && <Tag color="warning">Changed</Tag>}
              </Table.Td>
            </Table.Tr>
          ))}
          {version.fields.length === 0 && (
            <Table.Tr>
              <Table.Td colSpan={3}>No field differences recorded</Table.Td>
            </Table.Tr>
          )}
        </Table.Tbody>
      </Table>
    </section>
  );
}

interface ConflictLogDetailModalProps {
  item: PatientIdentityPair | undefined;
  onClose: () => void;
  /**
   * Optional; the audit page reloads its lists with it.
   */
  onResolve?: () => void;
}

/** Competing versions of one record, of which somebody chooses the one that holds. */
export function ConflictLogDetailModal({ item, ...props }: ConflictLogDetailModalProps) {
  // The key gives each pair a Versions of its own, so a message or a finished decision does not
  // carry over to the next pair. The check sits here, outside Versions, so that its hooks can
  // count on an item.
  return item ? <Versions key={item._id} item={item} {...props} /> : null;
}

function Versions({ item, onClose, onResolve }: ConflictLogDetailModalProps & { item: PatientIdentityPair }) {
  const prompt = usePrompt();
  // running holds the position of the version being saved, as a text, or undefined when nothing
  // is. The cards compare it with String(at) to find out which of them says 'Saving…'.
  const saving = useDecision(item, { pause: 800, failed: 'Failed to resolve', onClose, onResolve });
  // Nothing is sent before the confirmation is agreed to; turning it down leaves the dialog as it
  // was.
  const choose = async (version: RecordVersion, at: number, title: string) => {
    const agreed = await prompt.confirm({
      title: `Keep “${title}”?`,
      message: `What the other versions say of ${version.patientName || item.patientName || 'this patient'} is given up. Nothing here undoes it.`,
      confirmLabel: 'Keep this version',
      danger: true,
    });
    // The position counts from 0 here, while the title counts from 1: the card 'Version 1' is
    // saved under '0'.
    if (agreed) await saving.decide(String(at), chosenVersion(version, at));
  };
  return (
    <Dialog
      title="Conflict Log Details"
      size={840}
      onClose={onClose}
      busy={saving.running !== undefined}
      foot={
        <Button variant="default" onClick={onClose}>
          Close
        </Button>
      }
    >
      <DecisionMessage text={saving.message} />
      {item.versions.map((version, at) => {
        // Used for the card and for the question, so both name the version alike. It is also the
        // React key where a version has no _id, so such titles have to differ.
        const title = version.versionLabel || `Version ${at + 1}`;
        return (
          <VersionCard
            key={version._id || title}
            version={version}
            title={title}
            item={item}
            saving={saving.running === String(at)}
            disabled={saving.running !== undefined || saving.isDone}
            onChoose={() => void choose(version, at, title)}
          />
        );
      })}
      {item.versions.length === 0 && <p>No conflict versions found.</p>}
    </Dialog>
  );
}
