/*
 * Takes blood from the request through the crossmatch and the issue to the transfusion or the
 * return, with fewer bags than wishes. Each step is an act of its own or follows a pause, so that
 * several people can reach for one bag. The acts go by what the services show them. In the evening
 * the promises compare requests and issue records as the server holds them.
 */
import { bloodBankService } from '#areas/laboratory/services/bloodBankService';
import { patientService } from '#areas/patients/services/patientService';
import { goesWith } from '#core/clinical/bloodGroups';
import { asText, idOf } from '#core/kit/answers';
import type { DayPart } from '../dayPart';

/**
 * The first four lie in the fridge in the morning; the last two can be asked for as well, and then
 * need a bag of another group that goes with them.
 */
const GROUPS = ['O_POS', 'O_NEG', 'A_POS', 'A_NEG', 'B_POS', 'AB_POS'];
const CELLS = 'packed_red_cells';
const WEEK = 7 * 86_400_000;

/**
 * An issue record carries copies of its bag and its request, so the promises can join by their
 * ids. `transfusionStartedAt` is what shows that blood has run, whatever the status says.
 */
interface Issue {
  _id: string;
  issuedAt: string;
  status: string;
  transfusionStartedAt?: string;
  bloodUnit: { _id: string; bloodGroup: string; component: string };
  transfusionRequest: { _id: string; patientId: string };
}

export default {
  morning: ({ facilityId }) => ({
    // Fewer bags than people ask for: two have to want the same one.
    'blood-bank/units': GROUPS.slice(0, 4).map((bloodGroup, at) => ({
      _id: `5b1f1a52-0000-4000-b000-00000000000${at}`,
      unitNumber: `BU-${at}`,
      bloodGroup,
      component: CELLS,
      volumeMl: 280,
      status: 'available',
      facilityId,
      collectionDate: new Date().toISOString(),
      expiryDate: new Date(Date.now() + WEEK).toISOString(),
    })),
  }),

  acts: {
    'puts a blood group right': {
      by: 'doctor',
      // Patients have their group in another spelling than bags and requests: "AB_POS" becomes
      // "AB+", and "O_NEG" becomes "O-". A change may come while a request for the same patient is
      // under way.
      async act({ pick, press, dice }) {
        const id = idOf(pick((await patientService.getAll({ limit: 100 })).rows));
        const bloodGroup = dice.pick(GROUPS).replace('_POS', '+').replace('_NEG', '-');
        if (id)
          await press('blood group', () => patientService.update(id, { bloodGroup }), { id, bloodGroup });
      },
    },
    'asks for blood': {
      by: 'doctor',
      often: 2,
      // The group is drawn without regard to the one in the patient's record. One unit is asked
      // for each time, and the promise about the bags of a request relies on that.
      async act({ pick, press, dice }) {
        const patient = pick((await patientService.getAll({ limit: 100 })).rows);
        if (!patient) return;
        const wish = { componentRequired: CELLS, unitsRequested: 1, urgency: 'urgent' };
        const bloodGroupRequired = dice.pick(GROUPS);
        await press(
          'ask for blood',
          indication =>
            bloodBankService.createRequest({
              ...wish,
              indication,
              bloodGroupRequired,
              patientId: idOf(patient),
            }),
          { patient: idOf(patient), bloodGroupRequired },
        );
      },
    },
    // At night the blood bank is a fridge with a key.
    'matches and gives out a bag': {
      by: 'headnurse',
      often: 4,
      // Looks for a request that still waits, then for a bag that suits it. Either may be missing,
      // and then nothing is pressed.
      async act({ pick, press, think }) {
        const { rows } = await bloodBankService.getRequests({ limit: 100 });
        const request = idOf(pick(rows.filter(({ status }) => ['pending', 'ready'].includes(`${status}`))));
        const unit = request && pick(await bloodBankService.getMatchingUnits(request));
        if (!unit) return;
        const bloodUnitId = idOf(unit);
        await think();
        // A bag in another state, such as one matched before, goes straight to the issue.
        if (unit.status === 'available')
          await press(
            'crossmatch',
            () =>
              bloodBankService.performCrossmatch(request, {
                bloodUnitId,
                method: 'immediate_spin',
                result: 'compatible',
              }),
            { request, bloodUnitId },
          );
        // During this second pause somebody else can take the bag. The issue is pressed even if
        // the crossmatch was refused, so the application has to decide by itself whether the bag
        // may go out.
        await think();
        await press('issue blood', () => bloodBankService.issueUnit(request, bloodUnitId), {
          request,
          bloodUnitId,
        });
      },
    },
    'starts a transfusion, ends one or sends the bag back': {
      by: 'nurse',
      often: 3,
      async act({ pick, press, think, dice }) {
        const bag = pick((await bloodBankService.getIssueRecords()).filter(each => each.status === 'issued'));
        if (!bag) return;
        const id = idOf(bag);
        await think();
        // A transfusion that runs can just be ended here. A bag not yet started goes back with a
        // chance of 0.3 and is started otherwise. The choice rests on the record from before the
        // pause, so it may come too late.
        if (bag.transfusionStartedAt)
          await press('end blood', () => bloodBankService.completeTransfusion(id), { id });
        else if (dice.chance(0.3))
          await press('return blood', mark => bloodBankService.returnUnit(id, mark), { id });
        else await press('start blood', () => bloodBankService.startTransfusion(id), { id });
      },
    },
  },

  promises: {
    'blood that was asked for is asked for once': {
      async broken({ records, deeds, once }) {
        const requests = await records('blood-bank/transfusion-requests');
        return once(
          deeds('ask for blood'),
          requests.map(({ indication }) => indication),
        );
      },
    },
    'a bag runs into one patient': {
      // A bag may have several issue records, as when it came back and went out again; just those
      // with a start count. Starts of bags 1, 2, 1 give one sentence.
      async broken({ records }) {
        const given = (await records<Issue>('blood-issue-records')).filter(
          ({ transfusionStartedAt }) => transfusionStartedAt,
        );
        const bags = given.map(({ bloodUnit }) => bloodUnit._id);
        return bags.filter((id, at) => bags.indexOf(id) < at).map(id => `bag ${id} was started twice`);
      },
    },
    'a request gets the bags it asked for, of a group that goes with it': {
      async broken({ records }) {
        const requests = new Map(
          (await records('blood-bank/transfusion-requests')).map(each => [each._id, each]),
        );
        // A returned bag no longer counts, so a request may get another in its place.
        const issues = (await records<Issue>('blood-issue-records')).filter(
          ({ status }) => status !== 'returned',
        );
        return issues.flatMap(({ _id, bloodUnit, transfusionRequest }, at) => {
          const request = requests.get(transfusionRequest._id);
          // Looks whether an earlier issue belongs to the same request: with issues for requests
          // A, B, A the third finds place 0, which lies before its own place 2, and is reported.
          // The group is measured against the one requested, not against the patient's record.
          const isSecond = issues.findIndex(each => each.transfusionRequest._id === request?._id) < at;
          return [
            ...(isSecond ? [`request ${asText(request?._id)} got more than one bag`] : []),
            ...(goesWith(bloodUnit, request?.bloodGroupRequired) ? [] : [`bag ${_id} is of a wrong group`]),
          ];
        });
      },
    },
  },
} satisfies DayPart;
