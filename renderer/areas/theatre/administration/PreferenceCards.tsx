/*
 * Lists the surgeons' preference cards, searchable and opened one at a time, and lets those who
 * may manage them add, edit and delete. Loading fills in missing surgeon names from the staff
 * directory, and the search, the rows and the dialog all use the names so found. One dialog serves
 * both adding and editing; whether its card has an identifier decides which. After saving or
 * trying to delete, the list is loaded again rather than changed in place.
 */
import { ActionIcon, Button, Group, SimpleGrid, Textarea, TextInput, UnstyledButton } from '@mantine/core';
import { IconChevronDown, IconChevronRight, IconPencil, IconPlus, IconTrash } from '@tabler/icons-react';
import { useState } from 'react';
import { resolveStaffUserId, staffService } from '#areas/staff/services/staffService';
import { counted } from '#core/display/counts';
import { getUserDisplayName } from '#core/display/names';
import { statusOf } from '#core/http/ApiError';
import { holdsTyped } from '#core/kit/searchText';
import { ActionError } from '#ui/data/ActionError';
import { Loaded } from '#ui/data/Loaded';
import { useAction } from '#ui/data/useAction';
import { useLoaded } from '#ui/data/useLoaded';
import { FormDialog } from '#ui/dialogs/FormDialog';
import type { Meanwhile } from '#ui/dialogs/meanwhileRules';
import { type Problems, useDraft } from '#ui/dialogs/useDraft';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { EmptyState } from '#ui/feedback/EmptyState';
import { ChosenPill } from '#ui/inputs/ChosenPill';
import { StaffSearch } from '#ui/inputs/StaffSearch';
import { PageCard } from '#ui/page/PageCard';
import { SearchBox, Toolbar } from '#ui/page/Toolbar';
import { operatingTheatresService } from '../services/operatingTheatresService';
import { type CardItem, cardItemName, type PreferenceCard } from '../services/theatreRecords';
import { PreferenceFacts } from '../shared/PreferenceFacts';

/**
 * The card as the form holds it. The identifier stays outside, so a form value never says by
 * itself whether it is new or existing.
 */
type CardForm = Omit<PreferenceCard, '_id'>;

const NEW_CARD: CardForm = {
  surgeonId: '',
  surgeonName: '',
  procedureName: '',
  instruments: [],
  equipment: [],
  patientPosition: '',
  antibiotics: '',
  sutures: '',
  drains: '',
  specialInstructions: '',
};

interface ItemsProps {
  label: string;
  placeholder: string;
  value: CardItem[];
  /**
   * Receives the whole new list, not only the item that was added or removed.
   */
  onChange: (items: CardItem[]) => void;
}

/**
 * Edits a list of named items that the parent owns; only the text not yet added is kept here.
 * Pills are removed by position, so of two items with the same name just the clicked one goes.
 */
function Items({ label, placeholder, value, onChange }: ItemsProps) {
  const [text, setText] = useState('');
  // Runs on Enter, on the plus button and on leaving the field, so text typed but not confirmed
  // still gets into the card. Blank text adds nothing and is cleared. Because the text is emptied
  // each time, a click on the button after the field has lost focus does not add the item twice.
  const add = () => {
    if (text.trim()) onChange([...value, { name: text.trim() }]);
    setText('');
  };
  return (
    <div>
      <TextInput
        label={label}
        placeholder={placeholder}
        value={text}
        onChange={event => setText(event.currentTarget.value)}
        onBlur={add}
        onKeyDown={event => {
          if (event.key !== 'Enter') return;
          // Without this, Enter in a text field could submit the surrounding form before the list
          // is finished.
          event.preventDefault();
          add();
        }}
        rightSection={
          <ActionIcon aria-label={`Add to ${label}`} onClick={add}>
            <IconPlus size={16} />
          </ActionIcon>
        }
      />
      <Group gap={4} mt={6}>
        {value.map((item, at) => (
          <ChosenPill
            // biome-ignore lint/suspicious/noArrayIndexKey: the same may stand there twice
            key={at}
            name={cardItemName(item)}
            onRemove={() => onChange(value.toSpliced(at, 1))}
          />
        ))}
      </Group>
    </div>
  );
}

const NEEDED = 'Surgeon and procedure name are required';

/**
 * Holds the card as a draft and saves it by updating or creating. Surgeon and procedure name are
 * required, and a procedure name of spaces alone counts as missing. Only an existing card gets the
 * "meanwhile" part, since nobody else can have changed one that is not stored yet.
 */
function PreferenceCardDialog({
  card,
  onDone,
  onClose,
}: {
  card: PreferenceCard | CardForm;
  onDone: () => void;
  onClose: () => void;
}) {
  // The default comes first and the card's own _id replaces it, so id is empty exactly when a card
  // without one is passed in. Taking it out here also keeps it out of the draft and of the body
  // that is saved.
  const { _id: id, ...first } = { _id: '', ...card };
  const draft = useDraft({
    first: first as CardForm,
    check: (form): Problems<CardForm> => ({
      ...(!form.surgeonId && { surgeonId: NEEDED }),
      ...(!form.procedureName.trim() && { procedureName: NEEDED }),
    }),
    // The surgeon's name serves the display only and is not sent; the stored card refers to its
    // surgeon by surgeonId.
    save: ({ surgeonName: _, ...body }) =>
      id
        ? operatingTheatresService.updatePreferenceCard(id, body)
        : operatingTheatresService.createPreferenceCard(body),
    ...(id && {
      meanwhile: {
        read: async () => {
          // Looks for the card in the full list by its identifier; undefined means that it is no
          // longer there.
          const now = (await operatingTheatresService.getPreferenceCards()).find(({ _id }) => _id === id);
          if (!now) return undefined;
          // Drops the identifier, so that what is read has the same shape as the form. If the
          // surgeon is unchanged, the name known at opening is put back; otherwise a missing name
          // would look like a change.
          const { _id, ...theirs } = now;
          // The list may know its surgeons by their identifiers alone.
          return theirs.surgeonId === first.surgeonId
            ? { ...theirs, surgeonName: first.surgeonName }
            : theirs;
        },
        parts: [{ label: 'Surgeon', fields: ['surgeonId', 'surgeonName'], text: form => form.surgeonName }],
      } satisfies Meanwhile<CardForm>,
    }),
    done: id ? 'Preference card updated' : 'Preference card created',
    failed: 'Failed to save preference card',
    onDone: () => {
      onDone();
      onClose();
    },
  });
  const { surgeonId, surgeonName, instruments, equipment } = draft.values;
  return (
    <FormDialog
      title={id ? 'Edit Preference Card' : 'Add Preference Card'}
      size={680}
      draft={draft}
      submit={id ? 'Save Changes' : 'Add Preference Card'}
      onClose={onClose}
    >
      <SimpleGrid cols={2} spacing="sm" mb="md">
        <StaffSearch
          label="Surgeon"
          required
          placeholder="Search surgeon by name..."
          staffRole="Doctor"
          value={surgeonId ? { id: surgeonId, name: surgeonName || 'Unknown surgeon' } : null}
          onChange={found =>
            draft.change({
              surgeonId: found ? resolveStaffUserId(found) : '',
              surgeonName: found ? getUserDisplayName(found, 'Unknown') : '',
            })
          }
          error={draft.field('surgeonId').error}
        />
        <TextInput
          label="Procedure Name"
          required
          placeholder="e.g. Total Knee Replacement"
          {...draft.field('procedureName')}
        />
        <Items
          label="Instruments"
          placeholder="Add instrument..."
          value={instruments}
          onChange={value => draft.change({ instruments: value })}
        />
        <Items
          label="Equipment"
          placeholder="Add equipment..."
          value={equipment}
          onChange={value => draft.change({ equipment: value })}
        />
        <TextInput label="Patient Position" placeholder="e.g. Supine" {...draft.field('patientPosition')} />
        <TextInput label="Antibiotics" placeholder="e.g. Cefazolin 2g IV" {...draft.field('antibiotics')} />
        <TextInput label="Sutures" placeholder="e.g. Vicryl 2-0" {...draft.field('sutures')} />
        <TextInput label="Drains" placeholder="e.g. Redivac 14Fr" {...draft.field('drains')} />
      </SimpleGrid>
      <Textarea
        label="Special Instructions"
        placeholder="Any special instructions..."
        rows={3}
        mb="md"
        {...draft.field('specialInstructions')}
      />
    </FormDialog>
  );
}

/** Cards name their surgeon by an identifier alone; the directory knows the name. */
async function loadCards(signal: AbortSignal): Promise<PreferenceCard[]> {
  const cards = await operatingTheatresService.getPreferenceCards('', signal);
  // Spares the request to the directory when no name is missing, which includes an empty list.
  if (cards.every(({ surgeonName }) => surgeonName)) return cards;
  // The directory only improves the display: if it fails, the cards are still shown, and those
  // without a name appear as "Unknown surgeon".
  const doctors = await staffService.getAll({ role: 'Doctor', page: 1, limit: 100 }, signal).catch(() => []);
  // Enters each doctor under both identifiers, as a card may hold either. A doctor with _id "s1"
  // and userId "u1" is found by a card that says "s1" and by one that says "u1".
  const names = new Map(doctors.flatMap(each => [each._id, each.userId].map(id => [id, each.name] as const)));
  // A name on the card wins over the directory's. A surgeon found in neither gets an empty name,
  // never undefined.
  return cards.map(card => ({ ...card, surgeonName: card.surgeonName || names.get(card.surgeonId) || '' }));
}

/** How each surgeon likes an operation set up. */
export function PreferenceCards({ canManage }: { canManage: boolean }) {
  const [search, setSearch] = useState('');
  // A single identifier, so opening one card closes the one that was open before.
  const [open, setOpen] = useState<string>();
  // Undefined keeps the dialog closed, NEW_CARD opens it for adding, and a card from the list
  // opens it for editing.
  const [editing, setEditing] = useState<PreferenceCard | CardForm>();
  const prompt = usePrompt();
  const cards = useLoaded({ load: loadCards, changes: ['preferenceCards'] });
  const remove = useAction(
    async ({ _id }: PreferenceCard) => {
      try {
        await operatingTheatresService.deletePreferenceCard(_id);
      } catch (error) {
        // A 404 means that the card is already gone, which gets a message of its own; other errors
        // are passed on unchanged.
        if (statusOf(error) !== 404) throw error;
        throw new Error('This preference card no longer exists — the list has been refreshed.');
      } finally {
        // Runs after success and failure alike, so a card that somebody else deleted disappears
        // too. It is not awaited, so the outcome of the deletion does not wait for the list.
        void cards.reload();
      }
    },
    { done: 'Preference card deleted', failed: 'Failed to delete preference card' },
  );
  // Deletes only after a yes; the title names the procedure so that the user can tell which card
  // is meant.
  const askToDelete = async (card: PreferenceCard) => {
    const yes = await prompt.confirm({
      title: `Delete preference card "${card.procedureName}"?`,
      confirmLabel: 'Delete',
      danger: true,
    });
    if (yes) void remove.run(card);
  };
  // Searches the same fallback text that the row shows, so typing "unknown" finds cards without a
  // surgeon's name. The empty state and the rows both use this test, so a search without matches
  // shows the empty state and not a bare list.
  const fits = ({ procedureName, surgeonName }: PreferenceCard) =>
    holdsTyped(`${procedureName} ${surgeonName || 'Unknown surgeon'}`, search);
  return (
    <PageCard flush>
      <Toolbar
        right={canManage && <Button onClick={() => setEditing(NEW_CARD)}>+ Add Preference Card</Button>}
      >
        <SearchBox value={search} onChange={setSearch} placeholder="Search by procedure or surgeon..." />
      </Toolbar>
      <ActionError of={remove} />
      <Loaded
        from={cards}
        failed="Failed to load preference cards"
        isEmpty={rows => !rows.some(fits)}
        empty={
          <EmptyState
            type="documents"
            size="small"
            title="No Preference Cards"
            description={
              search.trim()
                ? 'No cards match your search.'
                : 'Create surgeon preference cards for common procedures.'
            }
          />
        }
      >
        {rows => (
          <ul className="ts-cards">
            {rows.filter(fits).map(card => {
              // Pressing the open card again clears the identifier and closes it.
              const isOpen = open === card._id;
              const Marker = isOpen ? IconChevronDown : IconChevronRight;
              return (
                <li key={card._id}>
                  <div>
                    <UnstyledButton
                      aria-expanded={isOpen}
                      onClick={() => setOpen(isOpen ? undefined : card._id)}
                    >
                      <Marker size={16} aria-hidden />
                      <b>{card.procedureName}</b> {card.surgeonName || 'Unknown surgeon'}
                    </UnstyledButton>
                    <small>
                      {counted(card.instruments.length, 'instrument')} · {card.equipment.length} equipment
                    </small>
                    {canManage && (
                      <>
                        <ActionIcon
                          aria-label={`Edit ${card.procedureName}`}
                          title="Edit"
                          onClick={() => setEditing(card)}
                        >
                          <IconPencil size={16} />
                        </ActionIcon>
                        <ActionIcon
                          aria-label={`Delete ${card.procedureName}`}
                          title="Delete"
                          disabled={remove.busy}
                          onClick={() => void askToDelete(card)}
                        >
                          <IconTrash size={16} />
                        </ActionIcon>
                      </>
                    )}
                  </div>
                  {isOpen && <PreferenceFacts of={card} />}
                </li>
              );
            })}
          </ul>
        )}
      </Loaded>
      {editing && (
        <PreferenceCardDialog
          card={editing}
          onDone={() => void cards.reload()}
          onClose={() => setEditing(undefined)}
        />
      )}
    </PageCard>
  );
}
