export async function showEntrarView() {}
