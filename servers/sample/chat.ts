/*
 * Turns one fixed script of conversations into chat rooms and their messages. Both functions walk
 * the same table and build the room id from the position in it, which is the only link between a
 * message and its room. People appear in the script by username and are looked up among the
 * accounts.
 */
import type { AccountRow } from '../kit/accounts';
import { type Sample, sampleId } from '../kit/sample';

/**
 * Every username here needs an account, and each room at least one member and one message. In a
 * named room the first member becomes its admin; a room without a name is direct and has only
 * plain members.
 */
const ROOMS: [name: string, members: string[], says: [who: string, text: string][]][] = [
  [
    '',
    ['doctor', 'nurse'],
    [
      ['doctor', 'Could you check the blood pressure in MW-04 once more?'],
      ['nurse', 'Done: 148/92. I have written it down.'],
      ['doctor', 'Thank you. I will come by after the round.'],
    ],
  ],
  ['', ['frontdesk', 'doctor'], [['frontdesk', 'Your 10:30 patient is here already.']]],
  [
    'Medical Ward',
    ['headnurse', 'nurse', 'doctor', 'admin'],
    [
      ['headnurse', 'Two beds will be free this afternoon.'],
      ['nurse', 'The cleaner is told.'],
    ],
  ],
  [
    '',
    ['pharmacist', 'doctor'],
    [['pharmacist', 'Amoxicillin 250 mg is out. May I give 500 mg, half the number?']],
  ],
  [
    'Meals and repairs',
    ['admin', 'headnurse', 'catering', 'maintenance', 'frontdesk'],
    [
      ['headnurse', 'Bed 4 does not go up any more.'],
      ['maintenance', 'I come at ten.'],
      ['catering', 'Lunch is half an hour later today.'],
    ],
  ],
];

export function chatRooms(sample: Sample): object[] {
  const accounts = sample.rows<AccountRow>('ehr/accounts');
  // A username without an account gives undefined here, and reading its id then throws.
  const person = (username: string) => accounts.find(each => each.username === username)!;
  return ROOMS.map(([name, members, says], index) => {
    const _id = sampleId('chat room', index);
    // Only who spoke last has a read mark, at 23:00 on the day of the messages and so after all of
    // them.
    return {
      _id,
      id: _id,
      type: name ? 'group' : 'direct',
      name: name || 'Direct Message',
      participants: members.map((username, at) => ({
        userId: person(username)._id,
        role: name && at === 0 ? 'admin' : 'member',
        userSource: 'velto',
        displayName: person(username).fullName,
      })),
      reads: { [person(says.at(-1)![0])._id]: sample.time(-1, 23) },
      facilityId: person(members[0]!).memberships[0]?.facilityId,
      createdAt: sample.time(-20, 9),
    };
  });
}

export function chatMessages(sample: Sample): object[] {
  const accounts = sample.rows<AccountRow>('ehr/accounts');
  return ROOMS.flatMap(([, , says], room) =>
    says.map(([username, content], index) => {
      const _id = sampleId('chat message', `${room} ${index}`);
      const sender = accounts.find(each => each.username === username)!;
      // Rooms start ten minutes apart and messages follow by the minute: the second message of the
      // third room is sent at 14:21.
      return {
        _id,
        id: _id,
        roomId: sampleId('chat room', room),
        senderId: sender._id,
        senderDisplayName: sender.fullName,
        content,
        contentType: 'text',
        isDeleted: false,
        createdAt: sample.time(-1, 14, 10 * room + index),
      };
    }),
  );
}
