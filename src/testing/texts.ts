import base from '../../public/assets/lang/base/es.json';
import delivery from '../../public/assets/lang/delivery/es.json';
import guest from '../../public/assets/lang/guest/es.json';
import main from '../../public/assets/lang/main/es.json';

// Screens show their real texts in tests. Everything else that they ask of the network fails, as it does offline.
const tables: Record<string, unknown> = { base, main, guest, delivery };

globalThis.fetch = async input => {
    const address = String(input instanceof Request ? input.url : input);
    const table = tables[address.match(/assets\/lang\/(\w+)\//)?.[1] ?? ''];
    if (!table) throw new TypeError('Failed to fetch');
    return new Response(JSON.stringify(table));
};
