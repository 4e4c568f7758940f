import { isIPv6 } from 'node:net';

const groupsOf = (text: string): string[] => (text ? text.split(':') : []);

/** By what an address counts in limits: a line with IPv6 has a whole network of them, of which the first half stays. */
export function networkOf(address: string): string {
    if (!isIPv6(address) || address.startsWith('::ffff:')) return address;
    const [start, end = []] = address.split('::').map(groupsOf);
    const gap = address.includes('::') ? 8 - start.length - end.length : 0;
    return [...start, ...Array<string>(gap).fill('0'), ...end].slice(0, 4).join(':');
}
