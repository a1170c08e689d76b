/** Stands before whatever is signed as a policy, so that no other signature of the same key passes for one. */
export const policyContext = 'Kaloran: AI practice policy v1\n'
