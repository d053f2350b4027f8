// The live chat's frame has nothing to show until the chat widget is started in it.
export {};
