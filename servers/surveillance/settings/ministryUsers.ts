/*
 * Lets administrators see, invite, change, suspend and remove the people who use disease
 * surveillance. People live in two tables, accounts and invitations, and both are brought into one
 * shape so that lists and counts can treat them alike. An id is looked up among the accounts first
 * and, where an invitation will do, among those next. Before a change the person as they stand is
 * checked against the reach of whoever asks, and a newly given area is checked separately.
 * Somebody without a country in common is answered as if they did not exist.
 */
import { randomUUID } from 'node:crypto';
import { MINISTRY_USER_ROLES, SURVEILLANCE_RIGHTS } from '#areas/surveillance/services/ministryRoles';
import { looksLikeEmail } from '#core/kit/words';
import {
  type AccountRow,
  accountsOf,
  endOtherSignIns,
  findAccount,
  roleName,
  sendMessage,
  sessionsOf,
} from '#servers/kit/accounts';
import { answer, refuse } from '#servers/kit/answers';
import { paged } from '#servers/kit/query';
import type { Call } from '#servers/kit/routes';
import { holdsTyped } from '#servers/kit/searchText';
import type { Fields } from '#servers/kit/table';
import { AREAS, COUNTRY_NAMES } from '#servers/sample/surveillance/areas';
import type { ReportingFacility } from '#servers/sample/surveillance/facilities';
import { INVITATIONS, type Invitation } from '#servers/shared/surveillance/invitations';
import { ministryUserOf } from '#servers/shared/surveillance/person';
import { logAct, surveillance } from '#servers/shared/surveillance/routes';
import { countryOf } from '#servers/shared/surveillance/scope';

const administrators = { roles: SURVEILLANCE_RIGHTS.administer };

interface Area {
  countries?: string[];
  geoLevel?: string;
  geoCodes?: string[];
}

/**
 * Anything but an array counts as no codes, even a single string. Entries become text and empty
 * ones drop out: ['MPL', '', 7] gives ['MPL', '7'].
 */
const codesOf = (value: unknown): string[] => (Array.isArray(value) ? value.map(String).filter(Boolean) : []);

/** The codes of all that contains a place: a facility lies in a district, and that in a region. */
function around(call: Call, code: string): string[] {
  // The code is tried as a facility first and otherwise taken for a district. A hospital in MPL
  // gives its own code, MPL and the region; MPL gives itself and the region; an unknown code comes
  // back alone.
  const facility = call.table<ReportingFacility>('facilities').get(code);
  const district = AREAS.find(area => area.code === (facility?.districtCode ?? code));
  return [code, facility?.districtCode, facility?.regionCode, district?.regionCode].filter(
    each => each !== undefined,
  );
}

/** Nobody lets others see more than they see themselves. */
function checkArea(call: Call, geoLevel: string, geoCodes: string[]): void {
  const own = call.user as Area;
  // Has to come before the test below, since every is true for an empty list and an area without
  // codes would count as inside.
  if (geoLevel !== 'country' && geoCodes.length === 0)
    refuse(400, 'Name the districts or facilities that they may see');
  if ((own.geoLevel ?? 'country') === 'country') return;
  // Each code needs one match among the places that contain it. For somebody who sees MPL, a
  // hospital in MPL is inside, while the region around MPL is not.
  const isInside = geoCodes.every(code => around(call, code).some(each => own.geoCodes?.includes(each)));
  if (geoLevel === 'country' || !isInside)
    refuse(403, 'You can only let people see what you see yourself', { code: 'OUTSIDE_SCOPE' });
}

/**
 * Reads only the first of the roles sent, and takes Viewer when there is none. Both sides are
 * compared by roleName, and the role is returned as the list of roles spells it.
 */
function roleIn(call: Call): string {
  const [wanted] = codesOf(call.body.roles);
  const role = MINISTRY_USER_ROLES.find(each => roleName(each) === roleName(wanted ?? 'Viewer'));
  if (!role) return refuse(400, 'There is no such role');
  if (role === 'Super Admin' && !call.user.roles.includes('Super Admin'))
    refuse(403, 'Only a Super Admin appoints another one');
  return role;
}

/** Of the same country as whoever asks. */
const isNear = (call: Call, other: Area) =>
  (other.countries ?? ['PG']).some(code => ((call.user as Area).countries ?? ['PG']).includes(code));

/**
 * Without countries this is Papua New Guinea, by its code PG. A code that has no name is shown as
 * it is.
 */
const countryText = ({ countries = ['PG'] }: Area): string =>
  countries.map(code => COUNTRY_NAMES[code] ?? code).join(' and ');

/**
 * Gives an invitation the shape of an account. The rest of its fields are spread in, the token
 * among them, so the lines that set token, code and setupToken to undefined must stay below the
 * spread; JSON then leaves them out. A new field of an invitation is shown as well unless it is
 * blanked here.
 */
const invitedUser = ({ _id, email, fullName, role, sentAt, ...area }: Invitation & { _id: string }) => ({
  id: _id,
  email,
  fullName,
  roles: [role ?? 'Admin'],
  status: 'Pending',
  inviteEmailSentAt: sentAt,
  ...area,
  country: countryText(area),
  token: undefined,
  code: undefined,
  setupToken: undefined,
});

/**
 * The country and status are set after the spread so that they replace what ministryUserOf may say
 * of them.
 */
function everybody(call: Call): Fields[] {
  const people = accountsOf(call.world)
    .by('server', 'surveillance')
    .filter(account => isNear(call, account as Area))
    .map(account => ({
      ...ministryUserOf(call.world, account),
      // Their own page names the one that they look at.
      country: countryText(account as Area),
      status: account.isActive ? 'Active' : 'Suspended',
    }));
  const invited = call
    .table<Invitation>(INVITATIONS)
    .all()
    .filter(each => isNear(call, each))
    .map(invitedUser);
  return [...people, ...invited];
}

/**
 * An account of another server or of a foreign country gives undefined, just like an unknown id.
 * The callers decide whether to try the invitations, answer 404 or return an empty list.
 */
function accountIn(call: Call): AccountRow | undefined {
  const account = accountsOf(call.world).get(call.params.id);
  return account?.server === 'surveillance' && isNear(call, account as Area) ? account : undefined;
}
const needAccount = (call: Call) => accountIn(call) ?? refuse(404, 'There is no such person');

/** Nobody changes a person who sees more than they do, nor a Super Admin without being one. */
function checkPerson(call: Call, roles: readonly string[], area: Area): void {
  // The role of the person as stored counts here; roleIn guards the role that they are to get.
  if (roles.includes('Super Admin') && !call.user.roles.includes('Super Admin'))
    refuse(403, 'Only a Super Admin changes another one');
  const own = (call.user as Area).countries ?? ['PG'];
  // Stricter than isNear, for which one common country is enough. Somebody of PG and a second
  // country is listed for an administrator of PG alone, but cannot be changed by them.
  if (!(area.countries ?? ['PG']).every(code => own.includes(code)))
    refuse(403, 'This person also works for a country that you do not see', { code: 'OUTSIDE_SCOPE' });
  const { geoLevel = 'country', geoCodes = [] } = area;
  // A person stored with a narrower level but no codes skips this check, because checkArea would
  // answer 400 and they could never be given an area.
  if (geoLevel === 'country' || geoCodes.length > 0) checkArea(call, geoLevel, geoCodes);
}

/**
 * Hands back the person it was given, so that it can be wrapped around a lookup. Undefined passes
 * through unchecked, for an id that may still belong to an invitation.
 */
function changeable<Person extends AccountRow | undefined>(call: Call, person: Person): Person {
  if (person) checkPerson(call, person.roles, person as Area);
  return person;
}

/** Somebody who was invited and has no account yet. */
function needInvitation(call: Call): Invitation & { _id: string } {
  const invited = call.table<Invitation>(INVITATIONS).get(call.params.id);
  if (!invited || !isNear(call, invited)) return refuse(404, 'There is no such person');
  // An invitation without a role passes an empty one, which only means that it is not for a Super
  // Admin.
  checkPerson(call, [invited.role ?? ''], invited);
  return invited;
}

function notOwn(call: Call, { _id }: AccountRow): void {
  if (_id === call.user._id) refuse(409, 'Nobody takes the access from themselves', { code: 'OWN_ACCOUNT' });
}

/**
 * The token stands in the text for the reader and again as the code of the message.
 */
function sendInvitation(call: Call, { email, token }: Invitation): void {
  sendMessage(call.world, {
    to: email,
    subject: 'Your invitation to disease surveillance',
    text: `Set up your account with this invitation: ${token}`,
    code: token,
  });
}

/** The people of a health authority, and who of them sees how much. */
export default surveillance(serve => {
  serve(
    'listMinistryUsers',
    call => {
      const { search = '', status, role } = call.query;
      // A filter that is not given lets everybody through. The status of the user is put in lower
      // case but the query is not, so it has to ask for pending and not Pending.
      const rows = everybody(call).filter(
        user =>
          (!status || String(user.status).toLowerCase() === status) &&
          (!role || codesOf(user.roles).some(each => roleName(each) === roleName(role))) &&
          holdsTyped(`${user.fullName} ${user.email}`, search),
      );
      // Sorting comes before paging, so that the pages follow one another by name.
      rows.sort((a, b) => String(a.fullName).localeCompare(String(b.fullName)));
      return paged(rows, call.query, { limit: 50 });
    },
    administrators,
  );
  serve(
    'getMinistryUserStats',
    call => {
      const users = everybody(call);
      const count = (status: string) => users.filter(user => user.status === status).length;
      // Suspended people are in the total only: ten active, two pending and one suspended give 13,
      // 10 and 2.
      return { total: users.length, active: count('Active'), pending: count('Pending') };
    },
    administrators,
  );
  serve(
    'inviteMinistryUser',
    call => {
      // Trimmed and put in lower case before it is compared and stored, so the same address typed
      // with capitals is found to be taken.
      const email = String(call.body.email ?? '')
        .trim()
        .toLowerCase();
      const geoLevel = String(call.body.geoLevel ?? 'country');
      const geoCodes = codesOf(call.body.geoCodes);
      if (!looksLikeEmail(email)) refuse(400, 'This is not an email address');
      const invitations = call.table<Invitation>(INVITATIONS);
      if (findAccount(call.world, 'surveillance', email) || invitations.first('email', email))
        refuse(409, 'This person has an account or an invitation already', { code: 'EMAIL_TAKEN' });
      checkArea(call, geoLevel, geoCodes);
      // The role is worked out before add is called, so a refused role leaves no invitation
      // behind. The country is that of the call and is not read from the body.
      const invitation = invitations.add({
        email,
        token: randomUUID(),
        fullName: String(call.body.fullName ?? ''),
        role: roleIn(call),
        countries: [countryOf(call)],
        geoLevel,
        geoCodes,
        sentAt: new Date().toISOString(),
      });
      sendInvitation(call, invitation);
      logAct(call, 'USER_CREATED', { module: 'Authentication', payloadJson: { email } });
      return invitedUser(invitation);
    },
    administrators,
  );
  serve(
    'updateMinistryUser',
    call => {
      const { status, department } = call.body;
      // Undefined here is no error yet: the id may be that of an invitation, which is looked up at
      // the end.
      const account = changeable(call, accountIn(call));
      // Handled before the role and area are read, as a request to suspend need not carry them.
      // Only an account can be suspended; for an invitation the answer is 404.
      if (status === 'Suspended') {
        const person = account ?? refuse(404, 'There is no such person');
        notOwn(call, person);
        endOtherSignIns(call.world, person._id);
        logAct(call, 'USER_UPDATED', { module: 'Authentication', resourceId: person._id });
        return ministryUserOf(call.world, accountsOf(call.world).update(person._id, { isActive: false }));
      }
      // What the request leaves out is not kept as it was: a missing level becomes the whole
      // country, and a missing role becomes Viewer.
      const geoLevel = String(call.body.geoLevel ?? 'country');
      const geoCodes = codesOf(call.body.geoCodes);
      // Checks the area to be given, whereas changeable has checked the one that the person has
      // now.
      checkArea(call, geoLevel, geoCodes);
      const role = roleIn(call);
      if (account) {
        // People may change their own department or area here, but not their own role.
        if (account._id === call.user._id && role !== account.roles[0]) notOwn(call, account);
        const changes = { roles: [role], department, geoLevel, geoCodes };
        logAct(call, 'USER_UPDATED', { module: 'Authentication', resourceId: account._id });
        return ministryUserOf(call.world, accountsOf(call.world).update(account._id, changes));
      }
      const invitations = call.table<Invitation>(INVITATIONS);
      // Answers 404 if the id is no invitation either, and checks the invited person just as an
      // account is checked.
      const { _id } = needInvitation(call);
      return invitedUser(invitations.update(_id, { role, department, geoLevel, geoCodes }));
    },
    administrators,
  );
  serve(
    'reactivateMinistryUser',
    call => {
      const { _id } = changeable(call, needAccount(call));
      logAct(call, 'USER_UPDATED', { module: 'Authentication', resourceId: _id });
      return ministryUserOf(call.world, accountsOf(call.world).update(_id, { isActive: true }));
    },
    administrators,
  );
  serve(
    'resendMinistryInvite',
    call => {
      const invitations = call.table<Invitation>(INVITATIONS);
      const { _id } = needInvitation(call);
      // Only the time is renewed. The token stays the same, so both letters carry the same one.
      const invitation = invitations.update(_id, { sentAt: new Date().toISOString() });
      sendInvitation(call, invitation);
      return answer({ success: true });
    },
    administrators,
  );
  serve(
    'deleteMinistryUser',
    call => {
      const account = changeable(call, accountIn(call));
      if (account) {
        notOwn(call, account);
        endOtherSignIns(call.world, account._id);
        accountsOf(call.world).remove(account._id);
      } else call.table(INVITATIONS).remove(needInvitation(call)._id);
      // Written after the removal, so a refused one leaves no entry. The id comes from the path
      // because it may be that of an account or an invitation.
      logAct(call, 'USER_DELETED', { module: 'Authentication', resourceId: call.params.id });
      return answer({ success: true });
    },
    administrators,
  );
  serve(
    'getUserSessions',
    call => {
      // Looking is allowed where changing is not, so changeable is left out. An invitation has no
      // sessions and gives an empty list.
      const account = accountIn(call);
      if (!account) return [];
      return sessionsOf(call.world)
        .by('accountId', account._id)
        .filter(session => session.kind === 'refresh')
        .map(session => ({
          sessionId: session.signIn,
          device: session.device,
          ipAddress: '127.0.0.1',
          lastActive: session.updatedAt,
        }));
    },
    administrators,
  );
});
