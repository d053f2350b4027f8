/*
 * Edits a draft of the suggested team and hands it over whole when saved. The draft starts from
 * the given value with its gaps filled, and named people, numbers per role and a note all live in
 * that one object. Each change makes a new object, which is how the dialog knows that something is
 * unsaved. People already named are left out of the pickers, so the places share one list of
 * exclusions.
 */
import { Button, Group, Textarea } from '@mantine/core';
import { type ReactNode, useState } from 'react';
import { Dialog } from '#ui/dialogs/Dialog';
import { SmallNumber } from '#ui/inputs/SmallNumber';
import { StaffUserPicker } from '#ui/inputs/StaffUserPicker';
import {
  EMPTY_THEATRE_TEAM,
  namedIn,
  type PickedPerson,
  requirementCount,
  requirementText,
  THEATRE_TEAM_COUNT_ROLES,
  type TheatreTeamSuggestion,
} from './theatreSlot';
import './theatre-slot.css';

interface TheatreTeamDialogProps {
  /**
   * May be partial or absent; it is read once, when the dialog opens, and later changes to it are
   * not taken up.
   */
  value?: Partial<TheatreTeamSuggestion>;
  /**
   * Receives a full suggestion, with the empty team's values wherever nothing was given or
   * entered.
   */
  onSave: (team: TheatreTeamSuggestion) => void;
  onClose: () => void;
}

/** Whom the clinic would have operate: people by name, or how many of each kind. */
export function TheatreTeamDialog({ value, onSave, onClose }: TheatreTeamDialogProps) {
  // The counts are merged on their own because a spread is shallow: a value whose counts name one
  // role would otherwise replace the whole set and leave the other roles without an entry. The
  // result is kept unchanged as the mark against which the draft is compared.
  const [first] = useState<TheatreTeamSuggestion>(() => ({
    ...EMPTY_THEATRE_TEAM,
    ...value,
    counts: { ...EMPTY_THEATRE_TEAM.counts, ...value?.counts },
  }));
  // Starts as the same object as the first state, so an untouched dialog closes without a
  // question.
  const [team, setTeam] = useState(first);
  // Makes a new object on each call, so picking somebody and removing them again still counts as
  // unsaved. Nested counts must be passed in full, as the number fields do.
  const change = (changes: Partial<TheatreTeamSuggestion>) => setTeam({ ...team, ...changes });
  // Feeds both the pickers' exclusions and the summary in the foot.
  const named = namedIn(team);
  const count = requirementCount(team);
  // Shared by the three places. The exclusions cover the whole team and not just one place:
  // whoever is picked as lead surgeon is no longer offered as an assistant until removed.
  const picker = (placeholder: string, onPick: (person: PickedPerson) => void) => (
    <StaffUserPicker
      placeholder={placeholder}
      excludeUserIds={named.map(({ userId }) => userId)}
      onPick={onPick}
    />
  );
  // A note alone is enough to offer "Clear all", though the summary beside it goes by people and
  // numbers only. Clearing puts in the shared empty team, which is a different object from the
  // first state, so it counts as a change until it is saved.
  const isEmpty = named.length + count === 0 && !team.note;
  return (
    <Dialog
      title="Suggest the team"
      sub="All optional. Name the people you want, or just say how many you need — the coordinator sees both."
      size={620}
      onClose={onClose}
      unsaved={team !== first}
      onSubmit={() => onSave(team)}
      foot={leave => (
        <>
          <span className="ts-summary">
            {named.length + count > 0
              ? `${named.length} named · ${requirementText(count)}`
              : 'Nothing suggested — the coordinator will assemble the team'}
          </span>
          {!isEmpty && (
            <Button variant="subtle" onClick={() => setTeam(EMPTY_THEATRE_TEAM)}>
              Clear all
            </Button>
          )}
          <Button variant="default" onClick={leave}>
            Cancel
          </Button>
          <Button type="submit">Save team</Button>
        </>
      )}
    >
      <h3 className="ts-head">Named staff</h3>
      <Place label="Lead surgeon">
        {team.surgeon ? (
          <Picked person={team.surgeon} onRemove={() => change({ surgeon: null })} />
        ) : (
          picker('Search surgeons by name', surgeon => change({ surgeon }))
        )}
      </Place>
      <Place label="Anaesthetist">
        {team.anaesthetist ? (
          <Picked person={team.anaesthetist} onRemove={() => change({ anaesthetist: null })} />
        ) : (
          picker('Search anaesthetists by name', anaesthetist => change({ anaesthetist }))
        )}
      </Place>
      <Place label="Assisting surgeons">
        {team.assisting.map(person => (
          <Picked
            key={person.userId}
            person={person}
            onRemove={() => change({ assisting: team.assisting.filter(each => each !== person) })}
          />
        ))}
        {picker('Add an assisting surgeon', person => change({ assisting: [...team.assisting, person] }))}
      </Place>
      <h3 className="ts-head">
        Or just the numbers <small>— when you need the staff but not a particular person</small>
      </h3>
      <div className="ts-counts">
        {THEATRE_TEAM_COUNT_ROLES.map(({ key, label, ...more }) => (
          <div key={key}>
            <span>
              {label} {'hint' in more && <small>{more.hint}</small>}
            </span>
            <SmallNumber
              label={`${label} required`}
              placeholder="—"
              value={team.counts[key]}
              onChange={text => change({ counts: { ...team.counts, [key]: text } })}
            />
          </div>
        ))}
      </div>
      <Textarea
        label="Anything else the coordinator should know"
        placeholder="e.g. needs a consultant anaesthetist; second scrub for the second hour"
        rows={2}
        mb="md"
        value={team.note}
        onChange={event => change({ note: event.currentTarget.value })}
      />
    </Dialog>
  );
}

/**
 * A fieldset with a legend, so that a screen reader announces the role together with the picker or
 * the people inside it.
 */
const Place = ({ label, children }: { label: string; children: ReactNode }) => (
  <fieldset className="ts-place">
    <legend>{label}</legend>
    {children}
  </fieldset>
);

/**
 * Stands in place of the picker once a single role is filled, and above it for assistants, of whom
 * there may be several. The button's label carries the name, since several "Remove" buttons can be
 * on screen at once.
 */
const Picked = ({ person, onRemove }: { person: PickedPerson; onRemove: () => void }) => (
  <Group justify="space-between" mb={6}>
    <span>
      <b>{person.name}</b> {person.role && <small>{person.role}</small>}
    </span>
    <Button size="compact-sm" variant="subtle" aria-label={`Remove ${person.name}`} onClick={onRemove}>
      Remove
    </Button>
  </Group>
);
