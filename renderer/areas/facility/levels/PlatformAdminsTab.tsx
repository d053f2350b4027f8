/*
 * Shows who governs which countries, and lets the viewer invite, resend, revoke, remove and change
 * countries. One load supplies both the open invitations and the admins, and each successful act
 * has it fetched again. Resending, revoking and removing share a single action, so one of them
 * running disables the row buttons of both tables. The invitation card and the country editor save
 * through actions of their own and then trigger the same reload. What the viewer may touch is
 * worked out from the viewer's scope and the scope of the row.
 */
import { Button, TextInput } from '@mantine/core';
import { useState } from 'react';
import { formatDateTime, formatDay } from '#core/kit/dates';
import { StateTag } from '#ui/badges/StateTag';
import { Tag } from '#ui/badges/Tag';
import { useBannerAction, useBannerLoad } from '#ui/data/banners';
import { Loaded } from '#ui/data/Loaded';
import { useUnsaved } from '#ui/dialogs/unsaved';
import { usePrompt } from '#ui/dialogs/usePrompt';
import { PageCard } from '#ui/page/PageCard';
import { momentColumn, twoLines } from '#ui/table/columns';
import { DataTable } from '#ui/table/DataTable';
import type { Column } from '#ui/table/tableRules';
import {
  type AdminScope,
  type PlatformAdminInvitation,
  type PlatformAdminRecord,
  platformAdminsService,
} from '../services/platformAdmins';
import { describeAdminScope } from '../vocabulary';
import { isLastGlobal, isManageable } from './adminRules';
import { CountryScopePicker } from './CountryScopePicker';
import type { ConsoleViewProps } from './LevelAuthorityConsole';
import { governedCountries, NO_SCOPE } from './levelRules';

/**
 * Empty parts are dropped, so a missing last name leaves no trailing space. With both missing the
 * result is an empty string, which is why the admin list falls back to the email.
 */
const fullName = ({ firstName, lastName }: { firstName: string; lastName: string }) =>
  [firstName, lastName].filter(Boolean).join(' ');

/**
 * Fixed for all viewers and so built once, unlike the admin columns, which mark the viewer's own
 * row.
 */
const invitationColumns: Column<PlatformAdminInvitation>[] = [
  {
    id: 'invitee',
    title: 'Invitee',
    value: fullName,
    cell: twoLines(
      row => <b>{fullName(row)}</b>,
      row => row.email,
    ),
  },
  { id: 'governs', title: 'Governs', value: row => describeAdminScope(row.scope) },
  {
    id: 'invited',
    title: 'Invited',
    // The value is the raw moment and the cell its readable day. An invitation without invitedBy
    // gets the line about the ops CLI; otherwise the second line is false.
    value: row => row.createdAt,
    cell: twoLines(
      ({ createdAt }) => formatDay(createdAt),
      ({ invitedBy }) => !invitedBy && 'by ops CLI',
    ),
  },
  {
    id: 'expires',
    title: 'Expires',
    value: row => row.expiresAt,
    // Relies on the flag that comes with the row and does not compare expiresAt with the local
    // clock.
    cell: ({ expired, expiresAt }) =>
      expired ? <Tag color="urgent">expired</Tag> : formatDateTime(expiresAt),
  },
];

/**
 * Takes the viewer's own id so that the matching row can carry "(you)".
 */
const adminColumns = (ownId: string | undefined): Column<PlatformAdminRecord>[] => [
  {
    id: 'name',
    title: 'Name',
    // Falls back to the email exactly as the cell does, so value and display agree for people
    // without a name.
    value: row => fullName(row) || row.email,
    cell: twoLines(
      row => (
        <b>
          {fullName(row) || row.email}
          {row._id === ownId && ' (you)'}
        </b>
      ),
      row => row.email,
    ),
  },
  { id: 'governs', title: 'Governs', value: row => describeAdminScope(row.scope) },
  {
    id: 'status',
    title: 'Status',
    value: row => row.isActive,
    cell: row => <StateTag>{row.isActive ? 'active' : 'inactive'}</StateTag>,
  },
  momentColumn('lastLogin', 'Last sign-in', row => row.lastLoginAt, { missing: 'never' }),
];

/** Who governs facilities, and in which countries. */
export function PlatformAdminsTab({ user, scope, countries, setError, setNotice }: ConsoleViewProps) {
  const banners = { setError, setNotice };
  const [openId, setOpenId] = useState<string>();
  const prompt = usePrompt();
  const people = useBannerLoad(setError, { load: platformAdminsService.list });
  // The countries offered in the invitation and in the editor, so nobody is shown a country
  // outside their own scope to grant.
  const grantable = governedCountries(countries, scope);
  // The signed-in user may carry the id under either name. It has to match the _id of an admin row
  // for "(you)" and the wording of a removal.
  const ownId = user._id ?? user.id;
  // The initialiser runs once, which keeps the same column objects for as long as the tab is
  // mounted.
  const [columns] = useState(() => adminColumns(ownId));
  /** Every act goes one after the other: what one leaves decides on the next. */
  const act = useBannerAction(
    banners,
    async (work: () => Promise<unknown>, notice: string) => {
      // If the work fails, the notice after it is never returned, so no success is reported.
      await work();
      return notice;
    },
    { reload: people },
  );
  const revoke = async ({ _id, email }: PlatformAdminInvitation) => {
    const agreed = await prompt.confirm({
      title: `Revoke the invitation for ${email}?`,
      message: 'The code in that e-mail no longer works then.',
      confirmLabel: 'Revoke',
      danger: true,
    });
    // The prompt comes before act.run, so the action is not busy while somebody is still thinking.
    if (agreed)
      await act.run(() => platformAdminsService.revokeInvitation(_id), `Invitation for ${email} revoked.`);
  };
  const remove = async ({ _id, email }: PlatformAdminRecord) => {
    // Capitals warn the viewer that the row is their own and that they would lose their access.
    const whose = _id === ownId ? 'YOUR OWN' : `${email}'s`;
    const reason = await prompt.ask({
      title: `Remove ${whose} Platform Admin role?`,
      message: 'Their access to the Level Authority ends immediately.',
      label: 'Reason (optional):',
      required: false,
      confirmLabel: 'Remove',
      danger: true,
    });
    // Undefined means the prompt was given up. A blank reason is an empty string, passes this test
    // and is sent as undefined.
    if (reason !== undefined)
      await act.run(
        () => platformAdminsService.remove(_id, reason || undefined),
        `${email} is no longer a Platform Admin.`,
      );
  };
  return (
    <>
      <InviteCard scope={scope} countries={grantable} {...banners} onInvited={people.reload} />
      <Loaded from={people} failed="The Platform Admins could not be loaded.">
        {({ admins, invitations }) => (
          <div className="la-view">
            <PageCard title="Open invitations" flush>
              <DataTable
                label="Open invitations"
                rows={invitations}
                columns={invitationColumns}
                people
                next={row => ({
                  label: 'Resend',
                  disabled: act.busy || !isManageable(scope, row.scope),
                  // Runs without a prompt, unlike revoking and removing, and the notice tells that
                  // the earlier code is replaced.
                  onClick: () =>
                    void act.run(
                      () => platformAdminsService.resendInvitation(row._id),
                      `A new code was emailed to ${row.email}; the old one no longer works.`,
                    ),
                })}
                actions={row => [
                  {
                    label: 'Revoke',
                    disabled: act.busy || !isManageable(scope, row.scope),
                    onClick: () => void revoke(row),
                  },
                ]}
                empty="No open invitations."
              />
            </PageCard>
            <PageCard title="Platform Admins" flush>
              <DataTable
                label="Platform Admins"
                rows={admins}
                columns={columns}
                people
                openKey={openId}
                next={row => {
                  // Decides both the disabled state and its hint. While another act runs the
                  // button is disabled without a hint.
                  const mine = isManageable(scope, row.scope);
                  return {
                    label: 'Change countries',
                    disabled: act.busy || !mine,
                    hint: mine ? undefined : 'Outside the countries you govern',
                    onClick: () => setOpenId(open => (open === row._id ? undefined : row._id)),
                  };
                }}
                actions={row => {
                  // The last global admin is judged over the whole list of admins, the countries
                  // over this row alone. Either is enough to block the removal.
                  const [isLast, mine] = [isLastGlobal(admins, row), isManageable(scope, row.scope)];
                  // Being the last global admin is named first, because governing the right
                  // countries would not help there. For such a row outside the viewer's scope, the
                  // first of the two hints is shown.
                  const hint = isLast
                    ? 'The last active global Platform Admin cannot be removed'
                    : mine
                      ? undefined
                      : 'Outside the countries you govern';
                  return [
                    {
                      label: 'Remove',
                      disabled: act.busy || isLast || !mine,
                      hint,
                      onClick: () => void remove(row),
                    },
                  ];
                }}
                below={row =>
                  row._id === openId && (
                    <ScopeEditor
                      key={row._id}
                      admin={row}
                      isLast={isLastGlobal(admins, row)}
                      countries={grantable}
                      mayGrantAll={scope.global}
                      onClose={() => setOpenId(undefined)}
                      onSaved={() => {
                        // Closes the editor just if it is still this row's. A save that ends after
                        // another row was opened must not shut that one.
                        setOpenId(open => (open === row._id ? undefined : open));
                        // The editor does not save through act, so the list has to be fetched
                        // again here.
                        void people.reload();
                      }}
                      {...banners}
                    />
                  )
                }
              />
            </PageCard>
          </div>
        )}
      </Loaded>
    </>
  );
}

interface InviteCardProps extends Pick<ConsoleViewProps, 'scope' | 'countries' | 'setError' | 'setNotice'> {
  onInvited: () => Promise<void>;
}

/**
 * The empty form, whose keys are also the names that field() accepts. All three must start empty,
 * since any text counts as unsaved.
 */
const NOBODY = { email: '', firstName: '', lastName: '' };

function InviteCard({ scope, countries, setError, setNotice, onInvited }: InviteCardProps) {
  const [person, setPerson] = useState(NOBODY);
  // The shared constant is the starting value, and after a sent invitation the choice returns to
  // it.
  const [governs, setGoverns] = useState<AdminScope>(NO_SCOPE);
  // Looks at the three text fields; a choice of countries alone does not count. Emptying the
  // fields after sending lifts the mark without a further call.
  useUnsaved(Object.values(person).some(Boolean));
  const invite = useBannerAction(
    { setError, setNotice },
    async () => {
      // Trimmed before the check, so a field with nothing but spaces counts as empty.
      const [email, firstName, lastName] = [
        person.email.trim(),
        person.firstName.trim(),
        person.lastName.trim(),
      ];
      // The form has noValidate, so the browser does not check and this does. Throwing ends the
      // run before anything is sent, and the fields keep their text.
      if (!email || !firstName || !lastName) throw new Error('Email, first name and last name are required.');
      // A global scope needs no list of countries; any other needs at least one.
      if (!governs.global && governs.countries.length === 0)
        throw new Error('Choose the countries this admin will govern.');
      // During this wait the fields stay open to typing. Afterwards person still holds what was
      // sent and now holds what is there: if the email was retyped meanwhile and the names were
      // not, the new email stays and both names are emptied.
      await platformAdminsService.invite(email, firstName, lastName, governs);
      // Whoever works fast has begun with the next one.
      setPerson(now => ({
        email: now.email === person.email ? '' : now.email,
        firstName: now.firstName === person.firstName ? '' : now.firstName,
        lastName: now.lastName === person.lastName ? '' : now.lastName,
      }));
      // Compared as objects: the choice is reset if it is still the very one that was sent, and a
      // newer one is kept.
      setGoverns(now => (now === governs ? NO_SCOPE : now));
      return `Invitation emailed to ${email} (${describeAdminScope(governs)}). The code works once and expires in 72 hours.`;
    },
    { onDone: () => void onInvited() },
  );
  // Ties an input to one key of person, so the three fields can share a single state object.
  const field = (name: keyof typeof NOBODY) => ({
    value: person[name],
    onChange: (event: { currentTarget: HTMLInputElement }) => {
      // Read before setPerson, because React may run the updater after the handler has ended, when
      // currentTarget is no longer set.
      const { value } = event.currentTarget;
      setPerson(before => ({ ...before, [name]: value }));
    },
  });
  return (
    <PageCard title="Invite a Platform Admin">
      <form
        className="la-stack"
        noValidate
        onSubmit={event => {
          // Without this the browser would submit the form itself and load the page anew.
          event.preventDefault();
          void invite.run();
        }}
      >
        <p className="la-note">
          A Platform Admin governs the facilities of the countries you give them — you can only grant
          countries you govern yourself{scope.global && ', or all countries'}. The invitee receives a one-time
          code by email and accepts it from the admin login screen ("Accept Platform Admin invitation").
          Two-step verification is always on for them.
        </p>
        <div className="la-row">
          <TextInput label="Email" type="email" className="la-wide" {...field('email')} />
          <TextInput label="First name" className="la-wide" {...field('firstName')} />
          <TextInput label="Last name" className="la-wide" {...field('lastName')} />
        </div>
        <CountryScopePicker
          label="Governs"
          value={governs}
          onChange={setGoverns}
          countries={countries}
          mayGrantAll={scope.global}
        />
        <div className="la-buttons">
          <Button type="submit" loading={invite.busy}>
            Send invitation
          </Button>
        </div>
      </form>
    </PageCard>
  );
}

interface ScopeEditorProps extends Pick<ConsoleViewProps, 'countries' | 'setError' | 'setNotice'> {
  admin: PlatformAdminRecord;
  /**
   * True for the last active global admin, who then cannot be saved with anything less than all
   * countries.
   */
  isLast: boolean;
  /**
   * Taken from the viewer's own scope: whoever does not govern everything cannot grant everything.
   */
  mayGrantAll: boolean;
  onClose: () => void;
  /**
   * The owner closes this editor and reloads the list, so nothing is reset here.
   */
  onSaved: () => void;
}

function ScopeEditor(props: ScopeEditorProps) {
  const { admin, isLast, countries, mayGrantAll, onClose, onSaved, setError, setNotice } = props;
  // The scope on which the viewer's edit is based. It is state and not read from admin, because a
  // colleague's change found while saving moves it.
  const [first, setFirst] = useState(admin.scope);
  // Begins as the same object as first, so an untouched editor has nothing unsaved.
  const [scope, setScope] = useState(first);
  // Compares objects and not contents: a new scope object counts as a change even if it lists the
  // same countries.
  const guard = useUnsaved(scope !== first);
  // Blocks the save button and shows the note. The last global admin may still be saved as long as
  // the scope stays global.
  const isLosingAll = isLast && !scope.global;
  const save = useBannerAction(
    { setError, setNotice },
    async () => {
      // Checked first, so an empty choice costs no request.
      if (!scope.global && scope.countries.length === 0)
        throw new Error('Choose at least one country, or all countries.');
      // The whole list is replaced: what a colleague has given or taken meanwhile would be undone unseen.
      const now = (await platformAdminsService.list()).admins.find(({ _id }) => _id === admin._id);
      // Both scopes are turned into their descriptions, since a freshly loaded object would never
      // be identical to the old one. If the editor opened on Kenya and the list now holds Kenya
      // and Uganda, the texts differ and the save stops.
      const [before, since] = [first, now?.scope ?? first].map(describeAdminScope);
      if (since !== before) {
        // Moves the basis to what was just found, while the viewer's own choice stays in the
        // picker. A second click compares with this new basis and goes through if nothing else has
        // changed; without this line every further attempt would fail the same way.
        setFirst(now?.scope ?? first);
        throw new Error(
          `Somebody else has changed this meanwhile: ${admin.email} governs ${since}. Look again, then save.`,
        );
      }
      await platformAdminsService.setScope(admin._id, scope);
      return `${admin.email} now governs ${describeAdminScope(scope)}.`;
    },
    {
      onDone: () => {
        // The edited scope still differs from first at this point, so the mark has to be lifted
        // before the owner closes the editor.
        guard.saved();
        onSaved();
      },
    },
  );
  return (
    <div className="la-stack">
      <CountryScopePicker
        label={`${fullName(admin) || admin.email} governs`}
        value={scope}
        onChange={setScope}
        countries={countries}
        mayGrantAll={mayGrantAll}
      />
      {isLosingAll && <p role="note">This is the last global admin — make another admin global first.</p>}
      <div className="la-buttons">
        <Button loading={save.busy} disabled={isLosingAll} onClick={() => void save.run()}>
          Save
        </Button>
        <Button variant="default" disabled={save.busy} onClick={() => guard.leave(onClose)}>
          Cancel
        </Button>
      </div>
    </div>
  );
}
