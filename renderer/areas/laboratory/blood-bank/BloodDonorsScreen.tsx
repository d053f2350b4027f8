/*
 * Lists the registered blood donors with their last donation and how long they still have to rest,
 * and opens the dialogs that add a donor or record a donation. All pages of donors are read in one
 * load, and the search then works on the text built from each row. Both dialogs close on success
 * and reload the register, so a new donor or a changed rest period shows up without waiting for
 * the regular refresh.
 */
import { Button } from '@mantine/core';
import { useState } from 'react';
import { dateOnly } from '#core/kit/dates';
import { Tag } from '#ui/badges/Tag';
import { EmptyState } from '#ui/feedback/EmptyState';
import { PersonCell } from '#ui/people/PersonCell';
import { patientBirth, patientSex } from '#ui/people/patientIdentity';
import { dayColumn } from '#ui/table/columns';
import { Register } from '#ui/table/Register';
import type { Column } from '#ui/table/tableRules';
import { type FilteredHere, useRegister } from '#ui/table/useRegister';
import { type BloodDonor, bloodBankService } from '../services/bloodBankService';
import { readPages } from '../shared/requests/readPages';
import { fromBloodGroupCode } from '../vocabulary';
import { AddDonorModal } from './AddDonorModal';
import { donorName, donorPhone, LOOK_AGAIN_MS, lastDonation, restDays } from './bloodRules';
import { RecordDonationModal } from './RecordDonationModal';
import { BloodGroup } from './stockColumns';

/** Two donors of one name have two blood groups: their birth dates tell them apart. */
const donorFacts = ({ donorNumber, gender, dateOfBirth }: BloodDonor) =>
  [donorNumber, gender && patientSex({ gender }), dateOfBirth && patientBirth({ dateOfBirth })]
    .filter(Boolean)
    .join(' · ');

/**
 * In these columns value is the plain content and cell, where given, is how it is drawn. The two
 * must agree on what they say about a donor, or the register would show one thing and work with
 * another.
 */
const columns: Column<BloodDonor>[] = [
  {
    id: 'name',
    title: 'Name',
    value: donor => donorName(donor) || '—',
    cell: donor => <PersonCell name={donorName(donor) || '—'} detail={donorFacts(donor)} />,
  },
  {
    id: 'group',
    title: 'Blood Group',
    // A group that cannot be translated becomes '' here, which keeps the word "undefined" out of
    // the column's value.
    value: donor => String(fromBloodGroupCode(donor.bloodGroup) ?? ''),
    cell: donor => <BloodGroup of={donor.bloodGroup} />,
  },
  { id: 'phone', title: 'Phone', value: donor => donorPhone(donor) || '—' },
  dayColumn('last', 'Last Donation', donor => dateOnly(lastDonation(donor))),
  {
    id: 'eligibility',
    title: 'Eligibility',
    value: restDays,
    align: 'left',
    // The column's value stays the number of days, while the cell puts it into words: 12 days left
    // reads "Eligible in 12d", and 0 or less reads "Eligible".
    cell: donor => {
      const days = restDays(donor);
      return days > 0 ? <Tag color="neutral">Eligible in {days}d</Tag> : <Tag color="good">Eligible</Tag>;
    },
  },
];

/**
 * The search text also holds the donor number and the national ID, so a donor can be found by
 * either. A missing part adds nothing but a space, because join writes null and undefined as empty
 * text.
 */
const HERE: FilteredHere<BloodDonor, object> = {
  textOf: donor =>
    [
      donorName(donor),
      fromBloodGroupCode(donor.bloodGroup),
      donorPhone(donor),
      donor.donorNumber,
      donor.nationalId,
    ].join(' '),
};

/** Who gives blood, and when they may do so again. */
export function BloodDonorsScreen() {
  const [isAdding, setIsAdding] = useState(false);
  // The donor being recorded doubles as the open flag of the donation dialog: set by a row's
  // button, cleared on success or close.
  const [giving, setGiving] = useState<BloodDonor>();
  const donors = useRegister({
    name: 'blood donors',
    // The register's first argument is not needed, as nothing is filtered on the server. The
    // signal is handed to each page request, so an abandoned load can be cancelled midway.
    load: (_, signal) => readPages((page, limit) => bloodBankService.getDonors({ page, limit }, signal)),
    here: HERE,
    size: 25,
    changes: ['bloodDonors'],
    every: LOOK_AGAIN_MS,
  });
  return (
    <>
      <Register
        of={donors}
        label="Blood donors"
        columns={columns}
        people
        search="Search by name, blood group, or phone..."
        failed="Failed to load donor registry."
        next={donor => ({ label: 'Record Donation', onClick: () => setGiving(donor) })}
        tools={<Button onClick={() => setIsAdding(true)}>+ Add Donor</Button>}
        empty={
          <EmptyState
            type="patients"
            title="No Donors Found"
            description="No donors match your search, or the registry is empty."
            size="small"
          />
        }
      />
      {isAdding && (
        <AddDonorModal
          onSuccess={() => {
            // Closing does not wait for the reload; the old rows may stay on view for a moment.
            setIsAdding(false);
            void donors.reload();
          }}
          onClose={() => setIsAdding(false)}
        />
      )}
      {giving && (
        <RecordDonationModal
          donor={giving}
          onSuccess={() => {
            // The reload matters here because a donation changes the last donation date that the
            // list shows.
            setGiving(undefined);
            void donors.reload();
          }}
          onClose={() => setGiving(undefined)}
        />
      )}
    </>
  );
}
