/*
 * Draws a patient's Health ID card with its facts, photo, QR code and printed footer. The photo
 * and the QR code are made asynchronously: the card first appears with initials and no code, and
 * useMade fills each in once it is ready. useMade ties every answer to the text it was made from,
 * so a change of card cannot show an earlier one's picture. The root element carries CARD_ID,
 * which comes from the card output module.
 */
import { IconBuildingHospital, IconDeviceMobile, IconFileText, IconShieldCheck } from '@tabler/icons-react';
import { useEffect, useState } from 'react';
import { birthOnPaper } from '#ui/people/patientIdentity';
import { CARD_ID, cardPhoto } from './cardOutput';
import { capitalized, cardDate, cardInitials, type HealthIdCardData, qrTextOf } from './healthIdRules';
import './health-id.css';

const FEATURES = [
  {
    Icon: IconShieldCheck,
    title: 'Secure Identity',
    text: 'Protected with modern encryption and verified authentication.',
  },
  {
    Icon: IconBuildingHospital,
    title: 'Connected Care',
    text: 'Available across hospitals, clinics and pharmacies.',
  },
  { Icon: IconFileText, title: 'Single Record', text: 'One patient. One lifelong medical history.' },
  {
    Icon: IconDeviceMobile,
    title: 'Digital Access',
    text: 'Scan your QR code for appointments and prescriptions.',
  },
];

/** Five points around a centre, the first at the top. */
const star = (x: number, y: number, radius: number) =>
  Array.from({ length: 10 }, (_, n) => {
    // Even steps are the tips and odd steps the notches, at 0.4 of the radius.
    const reach = n % 2 ? radius * 0.4 : radius;
    // Ten steps of 36 degrees make the full turn. SVG's y axis points down, so starting at -90
    // degrees puts the first tip on top: for star(15, 8, 5) it lies at about 15,3.
    const angle = (n * Math.PI) / 5 - Math.PI / 2;
    return `${x + reach * Math.cos(angle)},${y + reach * Math.sin(angle)}`;
  }).join(' ');

function Emblem() {
  return (
    <svg width="30" height="30" viewBox="0 0 30 30" aria-hidden="true">
      {[star(15, 8, 5), star(8, 17, 4), star(22, 17, 4), star(15, 24, 4), star(15, 15.5, 2)].map(points => (
        <polygon key={points} points={points} fill="#c8962e" />
      ))}
    </svg>
  );
}

/** An answer that belongs to an earlier card must not show on this one. */
function useMade(of: string, make: () => Promise<string | undefined>): string | undefined {
  // The source text is kept with the value, so that the return below can tell whether the value
  // still fits. Without it, the old value would show until the new one is made.
  const [made, setMade] = useState<{ of: string; value?: string }>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: what is made depends on this text alone
  useEffect(() => {
    // An empty text, such as a missing photo, means that there is nothing to make.
    if (!of) return;
    // Belongs to this run of the effect alone. The cleanup turns it off when the text changes or
    // the card goes away, and a late answer is then dropped. A failure is swallowed, which leaves
    // the result undefined and the card without that picture.
    let isWanted = true;
    make().then(
      value => isWanted && setMade({ of, value }),
      () => {},
    );
    return () => {
      isWanted = false;
    };
  }, [of]);
  return made?.of === of ? made.value : undefined;
}

export function HealthIdCard({ card }: { card: HealthIdCardData }) {
  const qrText = qrTextOf(card);
  const qr = useMade(qrText, async () => {
    // Loaded on demand, so the QR library is fetched only once a card needs its code.
    const { toDataURL } = await import('qrcode');
    return toDataURL(qrText, { width: 256, margin: 1 });
  });
  const photo = useMade(card.profilePhoto ?? '', () => cardPhoto(card.profilePhoto));
  // Remembers which photo failed to load instead of a plain yes or no. The initials replace that
  // one, while a different photo still gets its chance.
  const [broken, setBroken] = useState<string>();
  // Rows stay in place when a value is missing or empty; most then read 'N/A', so the layout keeps
  // its six entries.
  const facts = [
    ['Full Name', card.fullName || 'N/A'],
    ['Date of Birth', birthOnPaper(card, 'short') || 'N/A'],
    ['Gender', capitalized(card.gender) || 'N/A'],
    ['Valid Until', cardDate(card.validUntil)],
    ['Nationality', card.nationality || 'N/A'],
    ['Facility', card.facility || 'N/A'],
  ];
  return (
    <div id={CARD_ID} className="hid-card">
      <div className="hid-band" />
      <div className="hid-top">
        <div className="hid-photo">
          {photo && photo !== broken ? (
            <img src={photo} alt="" crossOrigin="anonymous" onError={() => setBroken(photo)} />
          ) : (
            cardInitials(card.fullName)
          )}
        </div>
        <div className="hid-who">
          <span className="hid-kind">PRIMARY HEALTH ID</span>
          <strong className="hid-number">{card.nhid}</strong>
          <dl>
            {facts.map(([label, value]) => (
              <div key={label}>
                <dt>{label}</dt>
                <dd>{value}</dd>
              </div>
            ))}
          </dl>
        </div>
        <div className="hid-qr">
          {qr && <img src={qr} alt="QR code of this card" />}
          <span>
            Scan to open your
            <br />
            digital health record
          </span>
        </div>
      </div>
      <div className="hid-features">
        {FEATURES.map(({ Icon, title, text }) => (
          <div key={title}>
            <Icon size={22} stroke={1.6} aria-hidden="true" />
            <div>
              <strong>{title}</strong>
              <span>{text}</span>
            </div>
          </div>
        ))}
      </div>
      <div className="hid-foot">
        <Emblem />
        <strong>VELTO</strong>
        <span>Independent State of Papua New Guinea</span>
        <span>National Health ID</span>
      </div>
      <div className="hid-band" />
    </div>
  );
}
