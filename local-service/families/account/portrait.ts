import type { User } from '#local-service/core/users.ts';

const backgrounds = ['#dfe7ff', '#ffe3d6', '#d9f2e6', '#f3e0f7', '#fdeec2'];
const hair = ['#2f2a33', '#4a332a', '#1f2b3a'];
const clothes = ['#5b6ee1', '#e07a5f', '#3d9970', '#9b5fc0', '#d99a2b'];

/** A simple drawn face, always the same for a user. */
export function portrait({ id, profile }: User): string {
  const pick = (colours: readonly string[]) => colours[Number(id % BigInt(colours.length))];
  const longHair = profile.gender === 2 ? `<path d="M27 44a21 21 0 0 1 42 0v20q0 8-8 8H35q-8 0-8-8z" fill="${pick(hair)}"/>` : '';
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96">
<rect width="96" height="96" fill="${pick(backgrounds)}"/>${longHair}
<ellipse cx="48" cy="98" rx="34" ry="28" fill="${pick(clothes)}"/>
<rect x="41" y="56" width="14" height="20" rx="7" fill="#eebd9d"/>
<circle cx="48" cy="44" r="19" fill="#f6cdb0"/>
<path d="M27 46c-2-18 9-26 21-26s23 8 21 26c-4-8-8-12-13-14-8 4-19 5-24 4-3 3-4 6-5 10z" fill="${pick(hair)}"/>
</svg>`;
}
