// How a page takes script plug-ins in. Each runs once in a page, with an object "app" of its own:
//     app.guid                  its id
//     app.url(path)             the address of one of its files
//     app.on(event, listener)   "mail": a mail was opened; the listener gets its data and its element
(() => {
    const started = new Set;
    const listeners = [];
    const ask = request => new Promise(done => callNative(JSON.stringify(request), text => done(JSON.parse(text))));

    const guarded = step => {
        try {
            step();
        } catch (error) {
            console.error(error);
        }
    };

    window.zorvanPlugin = guid => ({
        guid,
        url: path => `zorvanplugin://${guid}/${path}`,
        on: (event, listener) => listeners.push({event, listener}),
    });

    zorvanPlugin.start = async page => {
        if (started.has(page))
            return;
        started.add(page);
        const manifests = await ask({uri: '/zorvan/plugin', method: 'list', page}) ?? [];
        for (const guid of new Set(manifests.map(manifest => manifest.guid))) {
            const {alljs} = await ask({uri: '/zorvan/plugin/alljs', guid, page});
            if (!started.has(alljs)) // it may have named another of the pages that this one stands for
                guarded(() => (0, eval)(alljs));
            started.add(alljs);
        }
    };

    zorvanPlugin.tell = (name, ...values) => {
        for (const {event, listener} of listeners)
            if (event === name)
                guarded(() => listener(...values));
    };
})();
