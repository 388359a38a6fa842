export interface User {
  readonly id: bigint;
  readonly mobile: string;
  password: string;
  readonly profile: Profile;
}

/** What a user may change by hand. */
export interface Profile {
  nickname: string;
  avatarUrl: string;
  bio: string;
  gender: number;
  regionCode: string;
  timezone: string;
}

/** What each user has alone, made when it is first asked for. */
export function perUser<State>(make: (userId: bigint) => State): (userId: bigint) => State {
  const states = new Map<bigint, State>();
  return (userId) => {
    const state = states.get(userId) ?? make(userId);
    states.set(userId, state);
    return state;
  };
}
